import { API_BASE_URL } from "#web/base/runtime-configuration.ts"

let baseUrl = API_BASE_URL

/** Puts the backend's origin before an app-relative path. An address with a scheme and a host stays as it is. */
export const withBaseUrl = (url: string): string => (url.startsWith("/") ? baseUrl + url : url)

/** For tests, whose backend starts after the page has loaded. With nothing, the configured origin counts again. */
export const replaceBaseUrl = (origin: string | undefined): void => {
  baseUrl = origin ?? API_BASE_URL
}
