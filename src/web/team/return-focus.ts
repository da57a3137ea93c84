/** For a dialog's `onCloseAutoFocus`: the focus goes to the target, and not to whatever had it before. */
export const returnFocusTo = (event: Event, target: HTMLElement | null): void => {
  event.preventDefault()
  target?.focus()
}
