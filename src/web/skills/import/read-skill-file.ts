import { Result } from "effect"
import { importSkillDocument } from "#web/api/skills/skill-import.ts"
import { ARCHIVE_MAX_BYTES, ARCHIVE_TOO_LARGE, DOCUMENT_TOO_LARGE, MARKDOWN_FILE_MAX_BYTES } from "./import-limits.ts"
import { readSkillArchive } from "./skill-archive.ts"

export interface ParsedSkillFile {
  readonly kind: "parsed"
  /** The SKILL.md as it was read: the backend runs the transform again. */
  readonly text: string
  readonly name: string
  readonly description: string
  readonly leftBehind: ReadonlyArray<string>
}

export type SkillFileReading =
  | { readonly kind: "unsupported" }
  | { readonly kind: "refused"; readonly message: string }
  | ParsedSkillFile

export const SKILL_FILE_TYPES = ".md,.markdown,.zip,.skill"
export const FILE_UNREADABLE = "This file couldn't be read."

const refused = (message: string): SkillFileReading => ({ kind: "refused", message })

/** Null when the read fails or is aborted. */
const readBytes = (file: File, signal: AbortSignal) =>
  new Promise<Uint8Array | null>((resolve) => {
    const reader = new FileReader()
    const abort = () => reader.abort()
    signal.addEventListener("abort", abort)
    reader.addEventListener("loadend", () => {
      signal.removeEventListener("abort", abort)
      resolve(reader.result === null ? null : new Uint8Array(reader.result as ArrayBuffer))
    })
    reader.readAsArrayBuffer(file)
  })

const previewSkillBytes = (bytes: Uint8Array, subject: string, leftBehind: ReadonlyArray<string>): SkillFileReading => {
  const text = Result.getOrNull(Result.try(() => new TextDecoder("utf-8", { fatal: true }).decode(bytes)))
  if (text === null) return refused(`${subject} isn't UTF-8 text.`)
  return Result.match(importSkillDocument(text, new Date()), {
    onFailure: ({ message }) => refused(message),
    onSuccess: ({ description, name }) => ({ kind: "parsed" as const, text, name, description, leftBehind }),
  })
}

/** Applies the backend's checks, and refuses a file that is too large without reading it. */
export const readSkillFile = async (file: File, signal: AbortSignal): Promise<SkillFileReading> => {
  const isArchive = /\.(?:zip|skill)$/i.test(file.name)
  if (!isArchive && !/\.(?:md|markdown)$/i.test(file.name)) return { kind: "unsupported" }
  if (isArchive && file.size > ARCHIVE_MAX_BYTES) return refused(ARCHIVE_TOO_LARGE)
  if (!isArchive && file.size > MARKDOWN_FILE_MAX_BYTES) return refused(DOCUMENT_TOO_LARGE)

  const bytes = await readBytes(file, signal)
  if (bytes === null) return refused(FILE_UNREADABLE)
  if (!isArchive) return previewSkillBytes(bytes, "This file", [])
  return Result.match(readSkillArchive(bytes), {
    onFailure: refused,
    onSuccess: (archive) => previewSkillBytes(archive.bytes, "SKILL.md", archive.leftBehind),
  })
}
