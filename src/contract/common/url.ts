import { Schema } from "effect"

export const HttpUrl = Schema.String.check(
  Schema.makeFilter((url) => /^https?:\/\//.test(url) || "URL must use http or https scheme"),
)
export type HttpUrl = typeof HttpUrl.Type

export const parseUrlSafely = (text: string): URL | null => URL.parse(text)

/** Parses an http(s) URL; null for any other text. */
export const parseHttpUrl = (text: string): URL | null => {
  const url = parseUrlSafely(text.trim())
  return url?.protocol === "https:" || url?.protocol === "http:" ? url : null
}

export type UrlValidation =
  | { readonly valid: true; readonly host: string }
  | { readonly valid: false; readonly host: null }

export const validateUrl = (input: string): UrlValidation => {
  const url = parseHttpUrl(input)
  return url ? { valid: true, host: url.host } : { valid: false, host: null }
}

/** Whether the host is the domain itself or lies under it. Both are in lower case. */
export const matchesSuffix = (host: string, suffix: string): boolean => host === suffix || host.endsWith(`.${suffix}`)
