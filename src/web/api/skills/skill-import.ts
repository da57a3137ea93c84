/*
 * Converts a skill document into the skill to store, with a report of what was changed. The raw
 * length is checked before any parsing; the parsed file then loses old export text if it carries
 * an export marker, has its tool names replaced and gets a section on its origin. The final length
 * is checked last, because that section counts too. The current time is a parameter, so equal
 * inputs give equal results.
 */
import { Result } from "effect"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { type ImportInvalid, ImportTooLarge } from "./skill-errors.ts"
import { type ExportMarker, parseSkillFile, type SkillFile } from "./skill-file.ts"
import {
  documentTooLargeMessage,
  SKILL_DOCUMENT_MAX,
  SKILL_MAX_LENGTH,
  storedSkillTooLargeMessage,
} from "./skill-limits.ts"
import type { SkillImportReport } from "./skill.ts"

export interface ImportedSkill {
  readonly name: string
  readonly description: string
  readonly body: string
  readonly mode: "procedure"
  readonly report: SkillImportReport & { readonly exportMarker: ExportMarker | undefined }
}

/**
 * Matched as whole words and applied in this order, each to the result of the one before. Neither
 * new name contains an old one, so no text is renamed twice.
 */
const TOOL_RENAMES = [
  { from: "WebFetch", to: "web_fetch_url" },
  { from: "WebSearch", to: "web_research" },
]

/**
 * The character before the folder must not be a letter, digit or one of _ . / -, so
 * "./scripts/b.py" and "myscripts/b.py" don't count. The last character can't be punctuation such
 * as a full stop, which keeps the end of a sentence out of the path.
 */
const LINKED_FILE_PATTERN = /(?<![\p{L}\p{N}_./-])(?:references|scripts|assets)\/[^\s)\]]*[^\s)\].,;:]/gu
/**
 * Matches one first-level heading at the very top, with the blank lines around it; "## Title"
 * stays.
 */
const LEADING_TITLE_PATTERN = /^(?:[ \t]*\n)*#[ \t][^\n]*(?:\n|$)(?:[ \t]*\n)*/
const EXPORT_NOTES_HEADING = `Exported from ${PRODUCT_NAME}`
const IMPORT_HEADING = `Imported into ${PRODUCT_NAME}`

/**
 * Cuts from the last occurrence of the heading to the end of the text. The heading must start a
 * line: in "### Exported…" the match begins after a "#", so the text is returned whole, as it is
 * when there is no match.
 */
const cutAtSection = (text: string, heading: string): string => {
  const start = text.lastIndexOf(`## ${heading}\n`)
  return start === 0 || (start > 0 && text[start - 1] === "\n") ? text.slice(0, start) : text
}

/**
 * Removes what an export added, and an earlier import's section, so that they don't accumulate over repeated exports
 * and imports.
 */
const stripExportProvenance = (body: string) => {
  const untitled = body.replace(LEADING_TITLE_PATTERN, "")
  const withoutNotes = cutAtSection(untitled, EXPORT_NOTES_HEADING)
  // The flag records only whether export notes were cut. Removing a title or an earlier import
  // section doesn't set it.
  return { text: cutAtSection(withoutNotes, IMPORT_HEADING), provenanceStripped: withoutNotes !== untitled }
}

const renameTools = (body: string) => {
  let text = body
  const substitutions = TOOL_RENAMES.flatMap(({ from, to }) => {
    // Splitting gives one piece more than there are matches: two uses of WebFetch give three
    // pieces and a count of 2.
    const pieces = text.split(new RegExp(`\\b${from}\\b`))
    text = pieces.join(to)
    return pieces.length > 1 ? [{ from, to, count: pieces.length - 1 }] : []
  })
  return { text, substitutions }
}

/**
 * The date is the UTC day, whatever the local time zone. The licence paragraph is left out when
 * there is no licence or it is empty.
 */
const importProvenanceSection = (license: string | undefined, now: Date): string =>
  [
    `## ${IMPORT_HEADING}`,
    `Imported from a SKILL.md file on ${now.toISOString().slice(0, 10)}. Files this skill links to were not imported. ` +
      `Where it names a tool ${PRODUCT_NAME} does not have, use the closest ${PRODUCT_NAME} tool or do the step another way. ` +
      "Argument placeholders such as $ARGUMENTS have no value here; ask the user for what they refer to.",
    ...(license ? [`License: ${license}`] : []),
  ].join("\n\n")

const transform = (file: SkillFile, now: Date): Result.Result<ImportedSkill, ImportTooLarge> => {
  const { description, descriptionCut, droppedKeys, exportMarker, license, name } = file
  // Without a marker, a title or a section with the same heading is the user's own text and stays.
  const { provenanceStripped, text: ownText } = exportMarker
    ? stripExportProvenance(file.body)
    : { text: file.body, provenanceStripped: false }
  const { substitutions, text } = renameTools(ownText)
  const linkedFiles = text.match(LINKED_FILE_PATTERN)?.length ?? 0

  const body = `${text.trim()}\n\n${importProvenanceSection(license, now)}`
  // Measures the text as it will be stored, so a body slightly under the limit can still be
  // refused.
  if (body.length > SKILL_MAX_LENGTH) {
    return Result.fail(new ImportTooLarge({ message: storedSkillTooLargeMessage(body.length) }))
  }
  const report = { droppedKeys, substitutions, linkedFiles, descriptionCut, exportMarker, provenanceStripped }
  return Result.succeed({ name, description, body, mode: "procedure", report })
}

/**
 * Imports a skill document. The page runs it for its preview and the backend for what it stores, so the two agree. It
 * needs the YAML library: import it on demand.
 */
export const importSkillDocument = (
  text: string,
  now: Date,
): Result.Result<ImportedSkill, ImportInvalid | ImportTooLarge> =>
  text.length > SKILL_DOCUMENT_MAX
    ? Result.fail(new ImportTooLarge({ message: documentTooLargeMessage(text.length) }))
    : Result.flatMap(parseSkillFile(text), (file) => transform(file, now))
