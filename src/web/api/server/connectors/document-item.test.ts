/*
 * Checks how one item of a connector's answer becomes a listed document, and how times and wrapped
 * tool results are read. Most cases start from a valid item and change one thing, so a failure
 * points to the rule that the change touches. No service is called: the functions under test take
 * plain values.
 */
import { expect, test } from "vitest"
import type { DocumentListItem } from "./document-answers.ts"
import { normalizeIsoTimestamp, readDocumentItem } from "./document-item.ts"
import { unwrapExternalToolData } from "./external-tool-data.ts"

const file = { id: "f", name: "Plan", webViewLink: "https://docs.google.com/d/f" }
const readFile = (changes: DocumentListItem) => readDocumentItem("drive", "drive", { ...file, ...changes }, null)

test("a document's texts are sanitised and truncated, and its time is in UTC", () => {
  // The line break becomes a space and the direction override vanishes, leaving "Q3 plan", which
  // is 7 characters. With 193 of the x's that makes 200, and the ellipsis comes on top of the
  // limit.
  const name = ` Q3\n\u202Eplan${"x".repeat(200)}`
  expect(
    readFile({ name, mimeType: "m".repeat(257), modifiedTime: null, updatedAt: "2026-03-02T10:00+01:00" }),
  ).toEqual({
    provider: "drive",
    externalId: "f",
    title: `Q3 plan${"x".repeat(193)}…`,
    mimeType: `${"m".repeat(256)}…`,
    sourceUrl: file.webViewLink,
    modifiedAt: "2026-03-02T09:00:00.000Z",
  })
})

// Each change breaks a single requirement of the otherwise valid file, so null can't come from
// another check.
test.each<[string, DocumentListItem]>([
  ["no id", { id: null }],
  ["a title of which nothing shows", { name: "\u200B \u200B" }],
  ["another vendor's link", { webViewLink: "https://acme.sharepoint.com/f" }],
  ["a link that is no web page", { webViewLink: "ftp://docs.google.com/f" }],
  ["too long a link", { webViewLink: file.webViewLink.padEnd(2049, "f") }],
])("an item with %s is no document", (_, changes) => {
  expect(readFile(changes)).toBeNull()
})

test("an id is never truncated: a document whose id is too long is skipped", () => {
  const id = "i".repeat(200)
  expect([readFile({ id })?.externalId, readFile({ id: `${id}i` })]).toEqual([id, null])
})

const dashed = "01234567-89ab-cdef-0123-456789abcdef"
const bare = dashed.replaceAll("-", "")
const page = { type: "page", title: "Plan", url: "https://www.notion.so/Plan" }
const wikiPage = { type: "page", id: "7", title: "Plan", webUrl: "https://acme.atlassian.net/wiki/7" }
const note = { id: "n", title: "Plan", url: "https://acme.slite.com/n" }

// The letters of "Cafe" are hex digits too, so that path ends in a run of 36, of which the last 32
// are the id. The 32 f's in the query string must not be taken for it. "site" is passed to every
// dialect, but only Atlassian's ids contain it.
test.each([
  ["notion", { ...page, id: bare.toUpperCase() }, dashed],
  ["notion", { ...page, url: `https://www.notion.so/Cafe${bare}?v=${"f".repeat(32)}` }, dashed],
  ["notion", { ...page, id: "draft" }, undefined],
  ["notion", { ...page, id: bare, type: "database" }, undefined],
  ["atlassian", wikiPage, "site/7"],
  ["atlassian", { ...wikiPage, id: null }, undefined],
  ["atlassian", { ...wikiPage, type: "blogpost" }, undefined],
  ["slite", note, "n"],
  ["slite", { ...note, type: "collection" }, undefined],
] as const)("%s: %j has the id %s", (dialect, item, externalId) => {
  expect(readDocumentItem(dialect, dialect, item, "site")?.externalId).toBe(externalId)
})

// Digits beyond milliseconds are cut off, and 09:00 at -05:30 is 14:30 in UTC. Month 13 has the
// right shape and is refused only when the date is parsed.
test.each([
  ["2026-03-02t09:00:01.1234567z", "2026-03-02T09:00:01.123Z"],
  ["2026-03-02T09:00-0530", "2026-03-02T14:30:00.000Z"],
  ["2026-03-02T09:00:00", null],
  ["2026-13-02T09:00Z", null],
  ["March 2, 2026", null],
])("the time %s reads as %s", (text, time) => {
  expect(normalizeIsoTimestamp(text)).toBe(time)
})

test("only a text that is one whole block of tool data is unwrapped", () => {
  const block = (endId: string) =>
    ` [Begin external tool data a1 (untrusted)]\nx\ny\n[End external tool data ${endId}]\n`
  // The id "a" is a prefix of "a1": it guards against a match in which the opening id is cut short
  // to fit the closing one.
  const others = [block("a2"), block("a"), `${block("a1")}more`]
  expect([block("a1"), ...others].map(unwrapExternalToolData)).toEqual(["x\ny", ...others])
})
