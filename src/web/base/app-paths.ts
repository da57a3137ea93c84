export const NEW_THREAD_PATH = "/newthread"

/**
 * Whether an authorization server redirects to this page. Nothing may replace or delay it: the code in its URL works
 * only once.
 */
export const isAuthCallbackPath = (pathname: string): boolean =>
  pathname.startsWith("/auth/") && pathname.endsWith("/callback")
