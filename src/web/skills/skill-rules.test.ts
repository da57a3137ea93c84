import { expect, test } from "vitest"
import { groupSkills } from "./library/group-skills.ts"
import { splitFrontmatter } from "./page/document-lines.ts"
import { skillTryState } from "./page/skill-try-state.ts"
import { makePrivateExplanation, skillTags } from "./skill-labels.ts"
import { aSkill, BY_IDRIS } from "./skill.fixture.ts"

const NOW = Date.parse("2026-03-10T09:00:00.000Z")
const RECENTLY = "2026-03-09T09:00:01.000Z"

test.each([
  [{ createdAt: RECENTLY }, ["New", "Only you"]],
  [{ scope: "organization", sharedAt: RECENTLY, onForMe: false }, ["Whole team", "Off for you"]],
  [{ ...BY_IDRIS, sharedAt: RECENTLY, enabled: false, onForMe: false }, ["New", "Off"]],
  [{ kind: "system", author: null, createdAt: null, ready: false }, ["Needs connector"]],
] as const)("the tags of %o are %o", (fields, tags) => {
  expect(skillTags(aSkill(fields), NOW)).toEqual(tags)
})

test.each([
  [{}, "This stops the skill applying to everyone else on the team."],
  [BY_IDRIS, "it will apply to Idris alone. Only Idris can share it again."],
  [{ ...BY_IDRIS, privateOwner: "caller" }, "it will apply to you alone."],
] as const)("making %o private says who keeps it", (fields, text) => {
  expect(makePrivateExplanation(aSkill(fields))).toContain(text)
})

test.each([
  ["all", "", { you: [], team: ["Recap", "Pricing"] }],
  ["you", "", { you: [] }],
  ["product", "", { you: [], team: ["Recap", "Pricing"] }],
  ["all", " DISCOUNT ", { team: ["Pricing"] }],
  ["you", "recap", "noMatch"],
] as const)("filter %s with search %j shows %o", (filter, search, expected) => {
  const skills = [aSkill(BY_IDRIS), aSkill({ ...BY_IDRIS, name: "Pricing", description: "Checks a discount" })]
  const grouped = groupSkills(skills, filter, search)
  const shown =
    grouped.kind === "noMatch"
      ? grouped.kind
      : Object.fromEntries(grouped.groups.map((group) => [group.id, group.skills.map(({ name }) => name)]))
  expect(shown).toEqual(expected)
})

test.each([
  [{ enabled: false }, [], true, "pending"],
  [{ enabled: false }, [], false, "turnOn"],
  [{ onForMe: false }, ["recap"], false, "turnOnForYou"],
  [{}, ["recap"], true, "ready"],
  [{}, ["other"], true, "pending"],
  [{}, ["other"], false, "absent"],
] as const)("the try state of %o with the invocable skills %o (loading: %s) is %s", (fields, ids, loading, state) => {
  const skills = ids.map((id) => ({ ...aSkill({ id }), key: id, slug: id }))
  expect(skillTryState(aSkill(fields), { skills, loading, failed: false })).toBe(state)
})

test.each([
  ["\uFEFF \r\n--- \r\nname: a\r\n  nested: b\r\n---\r\n\r\nnot: a key", ["", "name", "", ""], "not: a key"],
  ["---\nname: a", undefined, "---\nname: a"],
  ["---\n---\nText", undefined, "---\n---\nText"],
  ["Text\n---\nname: a\n---", undefined, "Text\n---\nname: a\n---"],
])("the front matter of %j has the keys %j", (text, keys, body) => {
  const split = splitFrontmatter(text)
  expect([split.frontmatter?.map(({ key }) => key), split.body]).toEqual([keys, body])
})
