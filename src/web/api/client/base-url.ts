import { API_BASE_URL } from "#web/base/runtime-configuration.ts"

let baseUrl = API_BASE_URL

/** Prefixes a path with the backend's origin. An absolute URL is returned unchanged. */
export const withBaseUrl = (url: string): string => (url.startsWith("/") ? baseUrl + url : url)

/** For tests, whose backend starts after the page has loaded. With undefined, the configured origin applies again. */
export const replaceBaseUrl = (origin: string | undefined): void => {
  baseUrl = origin ?? API_BASE_URL
}
