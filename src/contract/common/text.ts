/**
 * Strips the trailing characters that match the pattern. Replacing `/x+$/` would do the same, but in quadratic time if
 * a hostile text has a long run of x in its middle.
 */
export const withoutTrailing = (text: string, character: RegExp): string => {
  let end = text.length
  while (end > 0) {
    const start = end - ((text.codePointAt(end - 2) ?? 0) > 0xffff ? 2 : 1)
    if (!character.test(text.slice(start, end))) break
    end = start
  }
  return text.slice(0, end)
}

/** The first `limit` UTF-16 code units of a text, less one where the cut would split a surrogate pair. */
export const clipped = (text: string, limit: number): string => {
  if (text.length <= limit) return text
  const last = text.charCodeAt(limit - 1)
  return text.slice(0, last >= 0xd800 && last <= 0xdbff ? limit - 1 : limit)
}
