/**
 * Chromium can't load pages from a scheme of our own. The page `app://host/path` is shown to it as
 * `https://host.app.scheme.test/path`, and everything that the main process sees is translated back.
 */
const SUFFIX = "scheme.test"
const schemes = new Set<string>()

export const registerScheme = (scheme: string): void => void schemes.add(scheme)

export const isAppScheme = (address: string): boolean => schemes.has(address.slice(0, address.indexOf(":")))

export const toBrowserAddress = (address: string): string => {
  const [, scheme, host, rest] = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/is.exec(address) ?? []
  if (!scheme || !schemes.has(scheme)) return address
  return `https://${host}.${scheme}.${SUFFIX}${rest || "/"}`
}

export const toAppAddress = (address: string): string => {
  const [, host, scheme, rest] = /^https:\/\/([^/?#]+)\.([a-z][a-z0-9+-]*)\.scheme\.test(.*)$/is.exec(address) ?? []
  return scheme && schemes.has(scheme) ? `${scheme}://${host}${rest}` : address
}
