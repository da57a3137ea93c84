/*
 * Checks that converted filenames meet the filename rule, and that connector documents fill absent
 * fields and insist on https.
 */
import { expect, test } from "vitest"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { ConnectorDocument } from "./connector-document.ts"
import { ContextFilename, contextFilename } from "./context-filename.ts"

// In the last row the emoji takes units 255 and 256, so a cut at 255 would split it and 254
// characters remain.
test.each([
  [" \u200B\uFEFF ", "untitled"],
  ["\u200B Q3\r\nplan\t\0\u202E.pdf", "Q3 plan .pdf"],
  ["n".repeat(300), "n".repeat(255)],
  [`${"n".repeat(254)}😀`, "n".repeat(254)],
])("any name becomes one that is accepted (%#)", (name, filename) => {
  expect(contextFilename(name)).toBe(filename)
  // The raw name must be refused, which shows that the conversion made the difference.
  expect([name, filename].map((text) => accepts(ContextFilename, text))).toEqual([false, true])
})

const document = {
  provider: "drive",
  externalId: "1",
  title: "Plan",
  fileType: "text/plain",
  sourceUrl: "https://a.example/1",
}

test("the optional fields of a connector's document can be absent", () => {
  expect(readAs(ConnectorDocument, document)).toEqual({ ...document, mimeType: null, modifiedAt: null })
})

// The last URL has the right scheme but no host, so it doesn't parse.
test.each(["http://a.example/1", "javascript:alert(1)", "https://"])("a document at %s is refused", (sourceUrl) => {
  expect(readAs(ConnectorDocument, { ...document, sourceUrl })).toContain("must be an https URL")
})
