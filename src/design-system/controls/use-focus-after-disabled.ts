import { type FocusEvent, useLayoutEffect, useRef } from "react"

const giveFocusBack = (control: HTMLElement): void => {
  // After the browser has dropped the focus, the active element is the body or the dialog around the control.
  if (document.activeElement?.contains(control)) control.focus({ preventScroll: true })
}

/**
 * The browser drops the focus of a control that becomes disabled, as one does while its request runs. This gives a
 * keyboard user the focus back when the control is enabled again, unless they have moved on meanwhile.
 */
export const useFocusAfterDisabled = (disabled: boolean | undefined): void =>
  useLayoutEffect(() => {
    // The browser moves the focus only with its next frame.
    const control = disabled ? document.activeElement : null
    if (!(control instanceof HTMLElement) || !control.matches(":disabled:focus-visible")) return
    return () => giveFocusBack(control)
  }, [disabled])

/**
 * The same for a group with a roving `tabindex`; gives the props of its element. A disabled control whose `tabindex`
 * changes loses the focus at once, before any effect can see where it was.
 */
export const useGroupFocusAfterDisabled = (disabled: boolean | undefined) => {
  const focused = useRef<HTMLElement>(null)
  useLayoutEffect(() => {
    const control = disabled ? focused.current : null
    if (!control) return
    focused.current = null
    return () => giveFocusBack(control)
  }, [disabled])
  return {
    onFocus: ({ target }: FocusEvent<HTMLElement>) =>
      void (focused.current = target.matches(":focus-visible") ? target : null),
    onBlur: () => void (focused.current = null),
  }
}
