import { PRODUCT_NAME } from "#contract/common/product-name.ts"

/** Browsers without notifications lack the object. */
const permission = (): NotificationPermission | null => ("Notification" in globalThis ? Notification.permission : null)

export const requestNotificationPermission = (): void => {
  if (permission() !== "default") return
  Notification.requestPermission().catch((error: unknown) =>
    console.warn("[human-led-onboarding] Asking for notifications failed", { error }),
  )
}

export const notifyOnboardingStarting = (): void => {
  if (permission() !== "granted") return
  // oxlint-disable-next-line no-new -- making a notification shows it
  new Notification(`Your ${PRODUCT_NAME} onboarding is starting`, {
    body: "Your Onboarder is on the call. Join from the link in your calendar invite.",
  })
}

/** Opens a page that can't reach back into this one. False when the browser has blocked the tab. */
export const openDetachedTab = (url: string): boolean => {
  const tab = window.open("", "_blank")
  if (!tab || tab.closed) return false
  tab.opener = null
  tab.location.href = url
  return true
}
