/**
 * Holds the texts for the end of a connection attempt: provider error codes are translated through
 * a map, and the caller's label is inserted where the tab has handed its result on.
 */
export const CONNECTION_NOT_COMPLETED_MESSAGE = "The connection could not be completed. Please try again."
export const TAKING_LONGER_MESSAGE = "This is taking longer than expected. You can retry from Settings."

export const CALLBACK_ERROR_MESSAGES: ReadonlyMap<string, string> = new Map([
  ["access_denied", "Access was denied. You can try again from Settings."],
  ["temporarily_unavailable", "The provider is temporarily unavailable. Please try again."],
])

/**
 * The code comes from outside, and a Map finds only its own entries: "constructor" gets the
 * general message, where a plain object would return an inherited member.
 */
export const callbackErrorMessage = (code: string): string =>
  CALLBACK_ERROR_MESSAGES.get(code) ?? CONNECTION_NOT_COMPLETED_MESSAGE

export const sentToDesktopMessage = (label: string): string =>
  `We've sent your ${label} connection back to the Orvo app. You can close this tab.`

export const relayedMessage = (label: string): string =>
  `Your ${label} connection is finishing in the main window. You can close this tab.`
