/*
 * Converts a skill's wording to and from one text: YAML front matter with the name and
 * description, then the body. Reading returns a refusal as a failed `Result` and leaves trimming
 * and the limits of each field to `checkWording`.
 */
import { Result } from "effect"
import { stringify } from "yaml"
import { NO_BODY_MESSAGE, NO_NAME_MESSAGE, readFrontMatter } from "#web/api/skills/front-matter.ts"
import { documentTooLargeMessage, SKILL_DOCUMENT_MAX } from "#web/api/skills/skill-limits.ts"
import type { SkillWording } from "./skill-store.ts"

/**
 * `lineWidth: 0` turns off folding, so YAML doesn't break a long description over several lines.
 */
export const toDocument = ({ body, description, name }: SkillWording): string =>
  `---\n${stringify({ name, description }, { lineWidth: 0 })}---\n\n${body}\n`

/** Unlike an import it accepts any name, and refuses unknown keys instead of dropping them. */
export const fromDocument = (text: string): Result.Result<SkillWording, string> => {
  // Comes before the parsing, so an oversized text never reaches it.
  if (text.length > SKILL_DOCUMENT_MAX) return Result.fail(documentTooLargeMessage(text.length))
  return Result.flatMap(readFrontMatter(text), ({ body, fields }) => {
    // A missing description counts as empty, but a missing name is refused below.
    const [name, description] = [fields.get("name"), fields.get("description") ?? ""]
    const unknownKey = [...fields.keys()].find((key) => key !== "name" && key !== "description")
    if (typeof name !== "string") return Result.fail(NO_NAME_MESSAGE)
    if (typeof description !== "string") return Result.fail("The frontmatter's `description` must be a string.")
    if (unknownKey !== undefined) {
      return Result.fail(`The frontmatter can hold only \`name\` and \`description\`. Remove \`${unknownKey}\`.`)
    }
    return body.trim() === "" ? Result.fail(NO_BODY_MESSAGE) : Result.succeed({ name, description, body })
  })
}
