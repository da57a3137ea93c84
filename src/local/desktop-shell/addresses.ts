/**
 * Chromium can't load pages from a custom scheme, so it gets `https://host.app.scheme.test/path` for `app://host/path`.
 * URLs are translated back before the main process sees them.
 */
export const BROWSER_SCHEMES = /^(about|blob|chrome|data|devtools|file|https?|javascript|wss?):/i

export const isAppAddress = (address: string): boolean => !BROWSER_SCHEMES.test(address)

export const toBrowserAddress = (address: string): string => {
  const [, scheme, host, rest] = /^([a-z][a-z0-9+-]*):\/\/([^/?#]*)(.*)$/is.exec(address) ?? []
  return scheme && isAppAddress(address) ? `https://${host}.${scheme}.scheme.test${rest || "/"}` : address
}

export const toAppAddress = (address: string): string => {
  const [, host, scheme, rest] = /^https:\/\/([^/?#]+)\.([a-z][a-z0-9+-]*)\.scheme\.test(.*)$/is.exec(address) ?? []
  return scheme ? `${scheme}://${host}${rest}` : address
}
