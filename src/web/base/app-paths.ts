export const NEW_THREAD_PATH = "/newthread"

/** A page that an authorization server returns to. Nothing may replace or hold it: its code works only once. */
export const isAuthCallbackPath = (pathname: string): boolean =>
  pathname.startsWith("/auth/") && pathname.endsWith("/callback")

/** Where to come back to after a sign-in or the terms. A callback keeps its query, which holds the code. */
export const returnPathOf = ({
  pathname,
  searchStr,
}: {
  readonly pathname: string
  readonly searchStr: string
}): string => (isAuthCallbackPath(pathname) ? pathname + searchStr : pathname)
