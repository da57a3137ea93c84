import { expect, test } from "vitest"
import { ApiClient } from "../client/api-client.ts"
import { answer, connectToScript } from "#testing/scripted-server.ts"
import { accepts } from "../common/decoding.fixture.ts"
import { cutDescription } from "./skill-limits.ts"
import { ManagedSkillPatch } from "./skill.ts"
import { SkillsGroup } from "./skills-group.ts"

const word = (length: number) => "w".repeat(length)

test.each([
  ["fits", `one ${word(496)}`, 500, false],
  ["is cut inside a word", `one ${word(497)}`, 3, true],
  ["is cut just before a blank", `one ${word(496)} more`, 500, true],
  ["is one long word", word(501), 500, true],
  ["has only a leading blank", ` ${word(501)}`, 500, true],
])("a description that %s", (_case, text, length, cut) => {
  expect(cutDescription(text)).toEqual({ text: text.slice(0, length), cut })
})

test("a patch that contains a body is neither accepted nor sent", async () => {
  expect([{ name: "n" }, { name: "n", body: "b" }].map((patch) => accepts(ManagedSkillPatch, patch))).toEqual([
    true,
    false,
  ])
  const { requests } = await connectToScript(answer(500))
  const update = ApiClient.mutation(SkillsGroup, "updateManagedSkill")
  // @ts-expect-error The types forbid it too.
  await expect(update({ path: { id: "s" }, payload: { body: "b" } })).rejects.toMatchObject({ _tag: "ParseError" })
  expect(requests).toEqual([])
})
