import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react"

const TWO_ROW_THRESHOLD_LINES = 1.5

const hasWrapped = (textarea: HTMLTextAreaElement): boolean => {
  const { lineHeight, paddingBottom, paddingTop } = getComputedStyle(textarea)
  const padding = (Number.parseFloat(paddingTop) || 0) + (Number.parseFloat(paddingBottom) || 0)
  return textarea.scrollHeight - padding > TWO_ROW_THRESHOLD_LINES * Number.parseFloat(lineHeight)
}

/**
 * Holds from the first wrapped line until the text is empty. In two rows the textarea is wider and the text may fit one
 * line again, so a layout that followed the measurement would flip with every key.
 */
export const useTwoRowLatch = (
  textareaRef: RefObject<HTMLTextAreaElement | null>,
  value: string,
  isMeasuring: boolean,
) => {
  const [held, setHeld] = useState(false)
  const remembered = useRef(false)
  if (held && value === "") setHeld(false)

  const mayLatch = isMeasuring && !held && value !== ""
  useLayoutEffect(() => {
    if (mayLatch && hasWrapped(textareaRef.current!)) setHeld(true)
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- The value changes what the DOM measures.
  }, [textareaRef, mayLatch, value])

  useEffect(() => {
    if (!mayLatch) return
    const textarea = textareaRef.current!
    const observer = new ResizeObserver(() => hasWrapped(textarea) && setHeld(true))
    observer.observe(textarea)
    return () => observer.disconnect()
  }, [textareaRef, mayLatch])

  return {
    held,
    remember: (): void => void (remembered.current = held),
    restore: (): void => setHeld(remembered.current),
  }
}
