import { type KeyboardEvent as ReactKeyboardEvent, useEffect, useEffectEvent } from "react"

const INTERACTIVE = `button, a[href], summary, ${"button link menuitem option tab dialog alertdialog menu listbox"
  .split(" ")
  .map((role) => `[role=${role}]`)
  .join(", ")}`

export const isEditableTarget = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches("input, textarea, select"))

export const isInteractiveTarget = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(INTERACTIVE) !== null

/**
 * Enter finishes and Escape cancels, wherever on the page these keys mean nothing else. Gives the textarea's handler,
 * which answers whether it took the key: while dictating it takes them all.
 */
export const useDictationKeys = (isDictating: boolean, finish: () => void, cancel: () => void) => {
  const take = (event: KeyboardEvent | ReactKeyboardEvent): boolean => {
    if (event.key === "Enter") finish()
    else if (event.key === "Escape") cancel()
    else return false
    event.preventDefault()
    return true
  }

  const onKeyElsewhere = useEffectEvent((event: KeyboardEvent) => {
    if (!event.defaultPrevented && !isEditableTarget(event.target) && !isInteractiveTarget(event.target)) take(event)
  })
  useEffect(() => {
    if (!isDictating) return
    const listener = (event: KeyboardEvent) => onKeyElsewhere(event)
    document.addEventListener("keydown", listener)
    return () => document.removeEventListener("keydown", listener)
  }, [isDictating])

  return (event: ReactKeyboardEvent): boolean => {
    if (isDictating && take(event)) event.stopPropagation()
    return isDictating
  }
}
