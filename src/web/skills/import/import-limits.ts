import { SKILL_DOCUMENT_MAX } from "#web/api/skills/skill-limits.ts"

/** A UTF-16 code unit takes at most three bytes of UTF-8. */
export const MARKDOWN_FILE_MAX_BYTES = 3 * SKILL_DOCUMENT_MAX
export const ARCHIVE_MAX_BYTES = 10_000_000
export const ARCHIVE_ENTRIES_MAX = 1000

export const DOCUMENT_TOO_LARGE = "The document is over 60,000 characters, the most a skill document can be."
export const ARCHIVE_TOO_LARGE = "The archive is larger than 10 MB, the most an upload can be."
export const TOO_MANY_ENTRIES = "This archive holds more than 1,000 files."
