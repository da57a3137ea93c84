const LINE_ENDING_TAG = /<\s*(?:br\s*\/?|\/\s*(?:p|div|li))\s*>/gi

/** The ampersand comes last, so that an escaped entity is decoded only once. */
const ENTITIES = [
  [/&nbsp;/gi, " "],
  [/&lt;/gi, "<"],
  [/&gt;/gi, ">"],
  [/&quot;/gi, '"'],
  [/&#39;/g, "'"],
  [/&amp;/gi, "&"],
] as const

/** A calendar event's description, which may be HTML, as text to show. The result is never used as markup. */
export const descriptionPlainText = (description: string): string => {
  const untagged = description.replace(LINE_ENDING_TAG, "\n").replace(/<[^>]*>/g, "")
  return ENTITIES.reduce((text, [entity, character]) => text.replace(entity, character), untagged)
    .split("\n")
    .map((line) => line.trim())
    .join("\n")
    .replace(/\n{3,}/g, "\n\n")
    .trim()
}
