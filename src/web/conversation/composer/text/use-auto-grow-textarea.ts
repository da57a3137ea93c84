import { type RefObject, useEffect, useLayoutEffect } from "react"
import { fitTextareaHeight } from "./textarea-size.ts"

/** Keeps the textarea as high as its text. `layoutKey` changes with whatever else moves the line breaks. */
export const useAutoGrowTextarea = (
  textareaRef: RefObject<HTMLTextAreaElement | null>,
  value: string,
  isUnbounded: boolean,
  layoutKey: unknown,
): void => {
  useLayoutEffect(() => {
    fitTextareaHeight(textareaRef.current!, isUnbounded)
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- They change what the DOM measures.
  }, [textareaRef, value, isUnbounded, layoutKey])

  useEffect(() => {
    const textarea = textareaRef.current!
    const fit = () => fitTextareaHeight(textarea, isUnbounded)
    let width = textarea.offsetWidth
    let frame = 0
    const observer = new ResizeObserver(() => {
      if (textarea.offsetWidth === width) return
      width = textarea.offsetWidth
      // In the next frame: a resize from within the observer is reported as a loop.
      cancelAnimationFrame(frame)
      if (textarea.value !== "") frame = requestAnimationFrame(fit)
    })
    observer.observe(textarea)
    window.addEventListener("resize", fit)
    return () => {
      observer.disconnect()
      cancelAnimationFrame(frame)
      window.removeEventListener("resize", fit)
    }
  }, [textareaRef, isUnbounded])
}
