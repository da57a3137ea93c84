export const NEW_THREAD_PATH = "/newthread"

/** A page that an authorization server returns to. Nothing may replace or hold it: its code works only once. */
export const isAuthCallbackPath = (pathname: string): boolean =>
  pathname.startsWith("/auth/") && pathname.endsWith("/callback")
