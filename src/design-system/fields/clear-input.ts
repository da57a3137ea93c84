import type { RefObject } from "react"

/**
 * Empties a field as typing would. React replaces the `value` setter of the element, and only notices changes that
 * bypass it.
 */
export const clearInputValue = (input: HTMLInputElement): void => {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(input, "")
  input.dispatchEvent(new Event("input", { bubbles: true }))
  input.focus()
}

/**
 * Escape empties the field before it closes what is around it. Dialogs and menus listen on the document, so only a
 * capturing listener on the window comes before them.
 */
export const bindEscapeToClear = (inputRef: RefObject<HTMLInputElement | null>, view: Window): (() => void) => {
  const onKeyDown = (event: KeyboardEvent) => {
    const input = inputRef.current
    if (!input || event.target !== input || event.key !== "Escape" || event.isComposing) return
    const hasNothingToClear = input.value === "" || input.disabled || input.readOnly
    if (hasNothingToClear && !event.repeat) return
    // Key repeats are swallowed too: a key held a little too long must not go on to close the dialog.
    event.preventDefault()
    event.stopPropagation()
    if (!event.repeat) clearInputValue(input)
  }
  view.addEventListener("keydown", onKeyDown, { capture: true })
  return () => view.removeEventListener("keydown", onKeyDown, { capture: true })
}
