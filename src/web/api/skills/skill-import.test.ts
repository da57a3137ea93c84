/*
 * Runs whole documents through the import and checks the stored body, the report and the refusals.
 * Small helpers build a document from its front matter and body, then unwrap either the result or
 * the error message. The clock is fixed, because the import section contains the date.
 */
import { Result } from "effect"
import { expect, test } from "vitest"
import { INVALID_YAML_MESSAGE, MISSING_FRONT_MATTER_MESSAGE } from "./front-matter.ts"
import { importSkillDocument } from "./skill-import.ts"

/**
 * In UTC this is 04:30 on the next day, so the section must say 2026-03-11.
 */
const NOW = new Date("2026-03-10T23:30:00-05:00")
const FIELDS = "name: brief\ndescription: Briefs me"

const file = (fields: string, body = "Do it.") => `---\n${fields}\n---\n${body}`
const imported = (text: string) => Result.getOrThrow(importSkillDocument(text, NOW))
/**
 * Flipping the result makes an accepted document throw, so a refusal test can't pass by accident.
 */
const refusalOf = (text: string) => Result.getOrThrow(Result.flip(importSkillDocument(text, NOW))).message

/** Builds a document in which each level refers to the one below it twice. */
const bomb = (first: string, level: (below: string) => string) =>
  Array.from({ length: 45 }, (_, n) => `k${n}: &k${n} ${n === 0 ? first : level(`*k${n - 1}`)}`).join("\n")

test("a file with a byte-order mark and CR LF is stored with its import section and licence", () => {
  // The escapes in the quoted description yield a line feed and U+0085, which must collapse with
  // the spaces into "Briefs me". The keys __proto__ and 2 check that unusual keys are reported as
  // plain strings in document order.
  const fields = 'name: brief\ndescription: " Briefs\\n\\N  me "\nlicense: MIT\n__proto__: {a: 1}\n2: x\nmodel: y'
  const { body, description, report } = imported(`\uFEFF${file(fields, "\n# Brief\n")}`.replaceAll("\n", "\r\n"))
  expect(description).toBe("Briefs me")
  expect(report.droppedKeys).toEqual(["__proto__", "2", "model"])
  expect(body).toMatch(
    /^# Brief\n\n## Imported into Orvo\n\nImported from a SKILL.md file on 2026-03-11\. .+\n\nLicense: MIT$/,
  )
})

test("tools are renamed as whole words, and only paths beside the file count as links", () => {
  // Two paths count: scripts/run.py without its full stop, and assets/a.png. The one after "./" is
  // excluded by the slash before it, and "references/." names no file.
  const text = "WebFetch, WebFetch or WebSearchTool. See scripts/run.py. [a](assets/a.png) ./scripts/b.py references/."
  const { body, report } = imported(file(FIELDS, text))
  expect(body).toContain("web_fetch_url, web_fetch_url or WebSearchTool")
  expect(report).toMatchObject({ substitutions: [{ from: "WebFetch", to: "web_fetch_url", count: 2 }], linkedFiles: 2 })
})

// The same text is imported with and without the export marker. With it, the pattern allows no
// further "#" after the new heading, so neither old section can remain.
test("title, export notes and an earlier import section are removed only from our own exports", () => {
  const text = "\n# Brief\n\nDo it.\n\n## Imported into Orvo\n\nOld\n\n## Exported from Orvo\n\nNotes"
  const ours = imported(file(`${FIELDS}\nmetadata:\n  orvo-skill: brief`, text))
  expect(ours.body).toMatch(/^Do it\.\n\n## Imported into Orvo\n\nImported from[^#]+$/)
  expect(ours.report.provenanceStripped).toBe(true)
  expect(imported(file(FIELDS, text)).body).toContain(text.trim())
})

// The hostile YAML stays under 60,000 characters, so it reaches the parser instead of failing on
// length. The bomb writes just 88 aliases, two on each of 44 levels, which is below the limit of
// 100; it is refused for what they would expand to. The body of 49,900 characters fits by itself,
// but not with the import section.
test.each([
  ["no front matter", "# Brief", MISSING_FRONT_MATTER_MESSAGE],
  ["a list", file("- name"), MISSING_FRONT_MATTER_MESSAGE],
  ["a repeated key", file(`${FIELDS}\nname: other`), INVALID_YAML_MESSAGE],
  ["an alias bomb", file(`${FIELDS}\n${bomb("[x]", (below) => `[${below}, ${below}]`)}`), INVALID_YAML_MESSAGE],
  ["thousands of aliases", file(`${FIELDS}\na: &a []\nb: [${"*a,".repeat(19_000)}]`), INVALID_YAML_MESSAGE],
  ["endless nesting", file(`${FIELDS}\na: ${"[".repeat(20_000)}`), INVALID_YAML_MESSAGE],
  ["a number as name", file("name: 7"), "no string `name`"],
  ["a free-form name", file("name: My skill"), 'The name "My skill" is not a valid skill name'],
  ["a long name", file(`name: ${"a".repeat(90)}`), `"${"a".repeat(79)}…"`],
  ["a blank description", file('name: brief\ndescription: " "'), "no string `description`"],
  ["no body", file(FIELDS, " \n"), "no body"],
  ["60,001 characters", file(FIELDS).padEnd(60_001), "The document is 60001 characters"],
  ["a body that only fits without the import section", file(FIELDS, "x".repeat(49_900)), "characters once stored"],
])("%s is refused", (_case, text, message) => {
  expect(refusalOf(text)).toContain(message)
})

test("a document of exactly 60,000 characters passes", () => {
  // The padding is blanks at the end of the body, which are trimmed, so only the document limit is
  // tested.
  expect(imported(file(FIELDS).padEnd(60_000)).name).toBe("brief")
})
