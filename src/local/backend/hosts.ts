/** Host names that the local desktop resolves to the local backend. The desktop app accepts only https. */
export const LOCAL_HOST_SUFFIX = ".orvo.test"
export const APP_ORIGIN = `https://app${LOCAL_HOST_SUFFIX}`
export const CONSENT_ORIGIN = `https://connect${LOCAL_HOST_SUFFIX}`
export const IDENTITY_ORIGIN = `https://id${LOCAL_HOST_SUFFIX}`

/** Accepts any port, because an editor may forward a port of this machine under another number. */
export const isLoopbackUrl = (text: string): boolean => {
  const url = URL.parse(text)
  return url?.protocol === "http:" && ["127.0.0.1", "localhost"].includes(url.hostname)
}
