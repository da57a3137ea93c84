/** Fixed when the app is built. */
export const desktopConfig = {
  apiBaseUrl: __API_BASE_URL__,
} as const
