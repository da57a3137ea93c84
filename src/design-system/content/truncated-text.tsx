import { type ComponentProps, type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react"
import { cn } from "../styles/cn.ts"
import { Tooltip, TOOLTIP_OPEN_EVENT, TooltipContent, TooltipTrigger } from "../menus/tooltip.tsx"
import { useMergedRef } from "../hooks/use-merged-ref.ts"

const INTERACTIVE =
  'button, a[href], [role="menuitem"], [role="option"], input, select, textarea, [tabindex]:not([tabindex^="-"])'

const useIsCut = (ref: RefObject<HTMLElement | null>, text: string): boolean => {
  const [isCut, setCut] = useState(false)
  useLayoutEffect(() => {
    const element = ref.current
    if (!element || text === "") return
    const measure = () => setCut(element.scrollWidth > element.clientWidth)
    measure()
    // Our faces are not as wide as the ones that stand in for them, and their arrival changes no box.
    void document.fonts?.ready.then(measure)
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [ref, text])
  return isCut && text !== ""
}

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
  const isCut = useIsCut(textRef, text)
  const [isOpenByPointer, setOpenByPointer] = useState(false)
  const [isOpenByKeyboard, setOpenByKeyboard] = useState(false)
  if (!isCut && isOpenByPointer) setOpenByPointer(false)
  if (!isCut && isOpenByKeyboard) setOpenByKeyboard(false)

  useEffect(() => {
    const control = textRef.current?.closest(INTERACTIVE)
    if (isCut && control) return followKeyboardFocus(control, setOpenByKeyboard)
  }, [isCut])

  return (
    <Tooltip open={isOpenByPointer || isOpenByKeyboard} onOpenChange={setOpenByPointer}>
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
