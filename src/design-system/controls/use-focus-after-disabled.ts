import { useLayoutEffect } from "react"

/**
 * The browser drops the focus of a control that becomes disabled, as one does while its request runs. This gives a
 * keyboard user the focus back when the control is enabled again, unless they have moved on meanwhile.
 */
export const useFocusAfterDisabled = (disabled: boolean | undefined): void =>
  useLayoutEffect(() => {
    // The browser moves the focus only with its next frame.
    const control = disabled ? document.activeElement : null
    if (!(control instanceof HTMLElement) || !control.matches(":disabled:focus-visible")) return
    return () => {
      if (document.activeElement === document.body) control.focus({ preventScroll: true })
    }
  }, [disabled])
