export const X_CLIENT_VERSION_HEADER = "X-Client-Version"
export const X_ORVO_DESKTOP_VERSION_HEADER = "X-Orvo-Desktop-Version"

/** The headers that identify the sender of every backend request. */
export const backendHeaders = (token: string, appVersion: string): Record<string, string> => ({
  Authorization: `Bearer ${token}`,
  [X_ORVO_DESKTOP_VERSION_HEADER]: appVersion,
  [X_CLIENT_VERSION_HEADER]: appVersion,
})
