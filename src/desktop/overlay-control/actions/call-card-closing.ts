import type { ToastWindow } from "../windows/toast-window.ts"

/** Takes the call card down and tells its owner that the answer is no. */
export const makeDismissCallCard = (toast: Pick<ToastWindow, "currentCallCardOwner" | "dismiss">) => (): void => {
  // Dismissing releases the card and its owner, so both are looked at first, here and below.
  const owner = toast.currentCallCardOwner()
  toast.dismiss()
  owner?.close()
}

/** The card's close button. Whoever closes the consent card has read it. */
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
