/*
 * Turns the text of a skill document into checked fields, or into an ImportInvalid with a message
 * for the user. The front matter reader first splits the text into a map and a body; the fields
 * are then checked in the order name, description, body, and the first failure wins. Only known
 * keys are used, and the names of the others are passed on so that the import can report them.
 */
import { Result } from "effect"
import { clipped } from "#contract/common/text.ts"
import { type FrontMatter, NO_BODY_MESSAGE, NO_NAME_MESSAGE, readFrontMatter } from "./front-matter.ts"
import { ImportInvalid } from "./skill-errors.ts"
import { cutDescription } from "./skill-limits.ts"

export interface ExportMarker {
  readonly skill: string
  readonly baselineVersion: string | undefined
}

export interface SkillFile {
  readonly name: string
  readonly description: string
  readonly descriptionCut: boolean
  readonly license: string | undefined
  /**
   * In the order in which the document lists them.
   */
  readonly droppedKeys: ReadonlyArray<string>
  /** Present if this product exported the file. */
  readonly exportMarker: ExportMarker | undefined
  /**
   * Kept as read, with its surrounding blank lines; the import trims it.
   */
  readonly body: string
}

const IMPORT_NAME_MAX = 64
/**
 * Applies only to the error message: a name of 65 to 80 characters is refused but quoted whole,
 * and one of 90 is quoted as 79 characters and an ellipsis.
 */
const IMPORT_NAME_SHOWN_MAX = 80
/**
 * Accepts "my-skill" and "2d", but not "My-skill", "-a" or "a--b".
 */
const IMPORT_NAME_PATTERN = /^[a-z0-9]+(?:-[a-z0-9]+)*$/
const KEPT_KEYS = new Set(["name", "description", "license", "metadata"])
const EXPORT_KEY_PREFIX = "orvo-"

/**
 * Gives undefined for something that isn't a map, for an absent key and for a value that isn't a
 * string. A name of 7 is therefore reported as missing, not converted to "7".
 */
const textAt = (mapping: unknown, key: string): string | undefined => {
  const value: unknown = mapping instanceof Map ? mapping.get(key) : undefined
  return typeof value === "string" ? value : undefined
}

const invalidNameMessage = (name: string): string => {
  const shown = name.length > IMPORT_NAME_SHOWN_MAX ? `${clipped(name, IMPORT_NAME_SHOWN_MAX - 1)}…` : name
  return `The name "${shown}" is not a valid skill name: lowercase letters, digits and single hyphens, up to ${IMPORT_NAME_MAX} characters.`
}

/**
 * The skill key alone decides whether there is a marker; the baseline version may be absent. Its
 * presence makes the import strip export notes.
 */
const exportMarkerOf = (metadata: unknown): ExportMarker | undefined => {
  const skill = textAt(metadata, `${EXPORT_KEY_PREFIX}skill`)
  if (skill === undefined) return undefined
  return { skill, baselineVersion: textAt(metadata, `${EXPORT_KEY_PREFIX}baseline-version`) }
}

const toSkillFile = ({ body, fields }: FrontMatter): Result.Result<SkillFile, string> => {
  const name = textAt(fields, "name")
  if (name === undefined) return Result.fail(NO_NAME_MESSAGE)
  if (name.length > IMPORT_NAME_MAX || !IMPORT_NAME_PATTERN.test(name)) return Result.fail(invalidNameMessage(name))

  // U+0085 is the one line break that `\s` doesn't match.
  const oneLine = textAt(fields, "description")
    ?.replaceAll(/[\s\u0085]+/g, " ")
    .trim()
  // Also catches a description of blanks only, which the steps above reduce to an empty string.
  if (!oneLine) return Result.fail("The frontmatter has no string `description`, or it is empty.")
  if (body.trim() === "") return Result.fail(NO_BODY_MESSAGE)

  // Cuts after the whitespace is collapsed, so that runs of blanks don't use up the limit.
  const description = cutDescription(oneLine)
  return Result.succeed({
    name,
    description: description.text,
    descriptionCut: description.cut,
    license: textAt(fields, "license"),
    droppedKeys: [...fields.keys()].filter((key) => !KEPT_KEYS.has(key)),
    exportMarker: exportMarkerOf(fields.get("metadata")),
    body,
  })
}

/** Reads a SKILL.md that was made elsewhere. Its rule for names applies to imports only. */
export const parseSkillFile = (text: string): Result.Result<SkillFile, ImportInvalid> =>
  readFrontMatter(text).pipe(
    Result.flatMap(toSkillFile),
    Result.mapError((message) => new ImportInvalid({ message })),
  )
