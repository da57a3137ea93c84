import type { ToastWindow } from "../windows/toast-window.ts"

/** Dismisses the call card and tells its owner that the user declined. */
export const makeDismissCallCard = (toast: Pick<ToastWindow, "currentCallCardOwner" | "dismiss">) => (): void => {
  // Dismissing releases the card and its owner, so both are read before it, here and below.
  const owner = toast.currentCallCardOwner()
  toast.dismiss()
  owner?.close()
}

/** Handles the card's close button. Closing the consent card also acknowledges it. */
export const makeCloseCallCardByUser =
  (deps: {
    readonly currentCallCard: ToastWindow["currentCallCard"]
    readonly dismissCallCard: () => void
    readonly acknowledgeConsentCard: () => void
  }) =>
  (): void => {
    const isConsentCard = deps.currentCallCard()?.situation === "consent"
    deps.dismissCallCard()
    if (isConsentCard) deps.acknowledgeConsentCard()
  }
