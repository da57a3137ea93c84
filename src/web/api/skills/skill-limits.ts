import { clipped } from "#contract/common/text.ts"

export const SKILL_DESCRIPTION_MAX = 500
export const SKILL_MAX_LENGTH = 50_000
/** Before cleaning, a document can also contain front matter that the import drops. */
export const SKILL_DOCUMENT_MAX = SKILL_MAX_LENGTH + 10_000

/** Cuts an over-long description after its last whole word, if it has one. */
export const cutDescription = (text: string): { readonly text: string; readonly cut: boolean } => {
  if (text.length <= SKILL_DESCRIPTION_MAX) return { text, cut: false }
  // One character more shows whether a word ends just at the limit.
  const lastBlank = text.slice(0, SKILL_DESCRIPTION_MAX + 1).search(/\s\S*$/)
  return { text: clipped(text, lastBlank > 0 ? lastBlank : SKILL_DESCRIPTION_MAX).trimEnd(), cut: true }
}

export const documentTooLargeMessage = (length: number): string =>
  `The document is ${length} characters; a skill document can be at most ${SKILL_DOCUMENT_MAX}.`

export const storedSkillTooLargeMessage = (length: number): string =>
  `The skill is ${length} characters once stored; a skill can be at most ${SKILL_MAX_LENGTH}.`
