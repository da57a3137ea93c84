import { type FocusEvent, useEffect, useRef } from "react"

/**
 * Props for an element whose controls replace one another. When the focused control leaves the page, also an item of
 * its menu, the focus goes to the element's first button, or waits on the element until it has one.
 */
export const useFocusRecovery = () => {
  const observer = useRef<MutationObserver>(null)
  const stop = () => observer.current?.disconnect()
  useEffect(() => () => observer.current?.disconnect(), [])

  const onFocus = ({ currentTarget: container, target }: FocusEvent<HTMLElement>) => {
    stop()
    // Otherwise the next control would get a focus ring that the removed one didn't have, because it was clicked.
    const focusVisible = target.matches(":focus-visible")
    observer.current = new MutationObserver(() => {
      const isLost = !target.isConnected && document.activeElement === document.body
      if (!isLost && document.activeElement !== container) return
      const heir = container.querySelector<HTMLElement>("button:not(:disabled)") ?? container
      heir.focus({ preventScroll: true, focusVisible })
    })
    observer.current.observe(container, { childList: true, subtree: true })
  }

  // React reports no blur for an element that it removes, and a control may be disabled while it works before it leaves.
  // Any other blur means that the user has moved on.
  const onBlur = ({ target }: FocusEvent<HTMLElement>) => !target.matches(":disabled") && stop()

  return { tabIndex: -1, onFocus, onBlur }
}
