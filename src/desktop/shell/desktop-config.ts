/** The origin of the local backend, for builds that name no other. */
const DEFAULT_API_BASE_URL = "https://app.orvo.test"

const resolveDefine = (value: string | undefined, fallback: string): string => value || fallback

/** Fixed when the app is built. */
export const desktopConfig = {
  apiBaseUrl: resolveDefine(__API_BASE_URL__, DEFAULT_API_BASE_URL),
} as const
