import { type ComponentProps, useEffect, useRef, useState } from "react"
import { cn } from "../styles/cn.ts"
import { Tooltip, TOOLTIP_OPEN_EVENT, TooltipContent, TooltipTrigger } from "../menus/tooltip.tsx"
import { useMergedRef } from "../hooks/use-merged-ref.ts"

const INTERACTIVE =
  'button, a[href], [role="menuitem"], [role="option"], input, select, textarea, [tabindex]:not([tabindex^="-"])'

/** Asked only when the tooltip is about to open: measuring on mount forces a layout for each row of a long list. */
const isCut = (element: HTMLElement | null): boolean => element !== null && element.scrollWidth > element.clientWidth

/** The text takes no focus itself; the control around it does, and the tooltip follows that. */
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

/** One line, with the whole text in a tooltip only while the line is really cut. */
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
