/*
 * Checks how typed text becomes an https URL with its host, and which text is refused.
 */
import { expect, test } from "vitest"
import { normalizeWebsiteUrl } from "./website-url.ts"

// The host comes out of parsing in lower case, while the URL keeps the typed case and path.
test.each([
  [" vessim.example ", "https://vessim.example", "vessim.example"],
  ["HTTP://Vessim.example/About?x", "https://Vessim.example/About?x", "vessim.example"],
  ["vessim.example:8443/a", "https://vessim.example:8443/a", "vessim.example:8443"],
])("%j becomes %s", (text, url, host) => {
  expect(normalizeWebsiteUrl(text)).toEqual({ valid: true, url, host })
})

test.each(["", "a.example/x y", "localhost", "a.example.", "mailto:ada@a.example", "ftp://a.example", "ada@a.example"])(
  "%j is no website",
  (text) => {
    expect(normalizeWebsiteUrl(text)).toEqual({ valid: false, url: null, host: null })
  },
)
