/**
 * The one test of a return path. Its first characters don't tell: a browser reads a backslash as a slash and skips tabs
 * and line feeds, so the path is resolved as the browser would.
 */
export const isSameOriginPath = (path: string): boolean => {
  if (!path.startsWith("/") || path.startsWith("//")) return false
  try {
    // The desktop app's own scheme may have no origin to compare, so both of its halves are.
    const target = new URL(path, window.location.href)
    return target.protocol === window.location.protocol && target.host === window.location.host
  } catch {
    return false
  }
}

/** The path when it may be followed after a sign-in, else nothing. */
export const acceptedReturnPath = (path: unknown): string | undefined =>
  typeof path === "string" && isSameOriginPath(path) ? path : undefined
