import type { RefObject } from "react"
import { bindEscapeInside } from "../dialogs/bind-escape-inside.ts"

/**
 * Empties a field as typing would. React replaces the `value` setter of the element, and only notices changes that
 * bypass it.
 */
export const clearInputValue = (input: HTMLInputElement): void => {
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, "value")?.set?.call(input, "")
  input.dispatchEvent(new Event("input", { bubbles: true }))
  input.focus()
}

/** Escape empties the field before it closes what is around it. */
export const bindEscapeToClear = (inputRef: RefObject<HTMLInputElement | null>, view: Window): (() => void) =>
  bindEscapeInside(view, {
    isInside: (target) => target !== null && target === inputRef.current,
    action: () => {
      const input = inputRef.current
      return !input || input.value === "" || input.disabled || input.readOnly ? null : () => clearInputValue(input)
    },
  })
