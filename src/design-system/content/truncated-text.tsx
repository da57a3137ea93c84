import { type ComponentProps, useEffect, useRef, useState } from "react"
import { cn } from "../styles/cn.ts"
import { Tooltip, TOOLTIP_OPEN_EVENT, TooltipContent, TooltipTrigger } from "../menus/tooltip.tsx"
import { useMergedRef } from "../hooks/use-merged-ref.ts"

const INTERACTIVE =
  'button, a[href], [role="menuitem"], [role="option"], input, select, textarea, [tabindex]:not([tabindex^="-"])'

/**
 * Called only when the tooltip is about to open: measuring on mount would force a layout for each row of a long list.
 */
const isCut = (element: HTMLElement | null): boolean => element !== null && element.scrollWidth > element.clientWidth

/** The text can't be focused itself, so the tooltip follows the keyboard focus of the control around it. */
const followKeyboardFocus = (control: Element, setOpen: (isOpen: boolean) => void): (() => void) => {
  const listening = new AbortController()
  const { signal } = listening
  const close = () => setOpen(false)
  control.addEventListener("focus", () => setOpen(control.matches(":focus-visible")), { signal })
  control.addEventListener("blur", close, { signal })
  control.addEventListener("pointerdown", close, { signal })
  control.addEventListener("keydown", (event) => event instanceof KeyboardEvent && event.key === "Escape" && close(), {
    signal,
  })
  document.addEventListener(TOOLTIP_OPEN_EVENT, close, { signal })
  return () => listening.abort()
}

export interface TruncatedTextProps extends Omit<ComponentProps<"span">, "children"> {
  readonly text: string
  readonly side?: "top" | "right" | "bottom" | "left" | undefined
}

/** A single line of text, with the whole text in a tooltip if the line is truncated. */
export const TruncatedText = ({ text, side = "top", className, ref, ...props }: TruncatedTextProps) => {
  const textRef = useRef<HTMLSpanElement>(null)
  const setTextRef = useMergedRef(textRef, ref)
  const [isOpenByPointer, setOpenByPointer] = useState(false)
  const [isOpenByKeyboard, setOpenByKeyboard] = useState(false)

  useEffect(() => {
    const control = textRef.current?.closest(INTERACTIVE)
    if (control) return followKeyboardFocus(control, (isOpen) => setOpenByKeyboard(isOpen && isCut(textRef.current)))
  }, [])

  return (
    <Tooltip
      open={isOpenByPointer || isOpenByKeyboard}
      onOpenChange={(isOpen) => setOpenByPointer(isOpen && isCut(textRef.current))}
    >
      <TooltipTrigger asChild>
        <span ref={setTextRef} className={cn("block min-w-0 truncate", className)} {...props}>
          {text}
        </span>
      </TooltipTrigger>
      <TooltipContent side={side} align="start" className="max-w-[260px] wrap-anywhere">
        {text}
      </TooltipContent>
    </Tooltip>
  )
}
