/**
 * Every return path is checked by this. Comparing its first characters isn't enough: a browser reads a backslash as a
 * slash and skips tabs and line feeds, so the path is resolved as the browser would.
 */
export const isSameOriginPath = (path: string): boolean => {
  if (!path.startsWith("/") || path.startsWith("//")) return false
  try {
    // The origin of a URL with the desktop app's own scheme may be "null", so the protocol and the host are compared.
    const target = new URL(path, window.location.href)
    return target.protocol === window.location.protocol && target.host === window.location.host
  } catch {
    return false
  }
}

/** The path if it may be opened after a sign-in, else undefined. */
export const acceptedReturnPath = (path: unknown): string | undefined =>
  typeof path === "string" && isSameOriginPath(path) ? path : undefined
