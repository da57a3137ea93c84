import { expect, test } from "vitest"
import { markdownDownload } from "./markdown-download.ts"

test.each([
  ["Q1: plan/risks?", "Q1_ plan_risks_.md"],
  ["...", "artifact.md"],
  ["a..b", "a_b.md"],
  ["x".repeat(300), `${"x".repeat(200)}.md`],
  ["Deck [sha256:0aF][srv:12]", "Deck.md"],
  ["Deck [sha256:0a] v2", "Deck [sha256_0a] v2.md"],
  ["", "Memory.md"],
])("the label %j downloads as %j", (label, filename) => {
  expect(markdownDownload({ kind: "memory_fact", label, text: "" }).filename).toBe(filename)
})

test("the source's label wins over the item's, and a given name over both", async () => {
  const item = { kind: "document", label: "Item", sourceRef: { label: "Source" }, text: "# Notes" }
  expect(markdownDownload(item).filename).toBe("Source.md")
  const { blob, filename } = markdownDownload(item, "mine.md")
  expect([filename, blob.type, await blob.text()]).toEqual(["mine.md", "text/markdown", "# Notes"])
})
