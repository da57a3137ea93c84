/*
 * Defines the filename rule and a converter that makes a name fit it. The converter clips last,
 * since NFKC can lengthen a name, and falls back to "untitled" when nothing is left.
 */
import { nonEmptyTextUpTo } from "#contract/common/field-kinds.ts"
import { clipped } from "#contract/common/text.ts"
import { isDisplayableName, lineBreaksToSpaces, sanitizeDisplayText } from "../content/display-text.ts"

const FILENAME_MAX = 255

export const ContextFilename = nonEmptyTextUpTo(FILENAME_MAX).check(isDisplayableName)
export type ContextFilename = typeof ContextFilename.Type

/** Converts any name to one that the backend accepts. */
export const contextFilename = (name: string): ContextFilename =>
  clipped(sanitizeDisplayText(lineBreaksToSpaces(name)).trim(), FILENAME_MAX) || "untitled"
