import { Result } from "effect"
import { clipped } from "#contract/common/text.ts"
import { SKILL_DESCRIPTION_MAX, SKILL_MAX_LENGTH, storedSkillTooLargeMessage } from "#web/api/skills/skill-limits.ts"
import type { SkillWording } from "./skill-store.ts"

const NAME_MAX = 100

/** The validated fields to store, or the reason for refusing them. */
export const checkWording = (given: SkillWording): Result.Result<SkillWording, string> => {
  const name = given.name.trim().replaceAll(/\s+/g, " ")
  const description = given.description.trim()
  // The first line keeps its indentation, which means something in Markdown.
  const body = given.body.replace(/^\s*\n/, "").trimEnd()
  if (name === "") return Result.fail("The name can't be empty.")
  if (name.length > NAME_MAX) return Result.fail(`The name can be at most ${NAME_MAX} characters.`)
  if (description.length > SKILL_DESCRIPTION_MAX) {
    return Result.fail(`The description can be at most ${SKILL_DESCRIPTION_MAX} characters.`)
  }
  if (body === "") return Result.fail("The instructions can't be empty.")
  if (body.length > SKILL_MAX_LENGTH) return Result.fail(storedSkillTooLargeMessage(body.length))
  return Result.succeed({ name, description, body })
}

/** The name is cut where the suffix would make it too long. */
export const suffixedName = (name: string, suffix: string): string =>
  clipped(name, NAME_MAX - suffix.length).trimEnd() + suffix

export const copyNameOf = (name: string, isTaken: (name: string) => boolean): string => {
  for (let count = 1; ; count++) {
    const candidate = suffixedName(name, count === 1 ? " (copy)" : ` (copy ${count})`)
    if (!isTaken(candidate)) return candidate
  }
}
