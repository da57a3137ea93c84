/** The first `limit` UTF-16 code units of a text, less one where the cut would split a surrogate pair. */
export const clipped = (text: string, limit: number): string => {
  if (text.length <= limit) return text
  const last = text.charCodeAt(limit - 1)
  return text.slice(0, last >= 0xd800 && last <= 0xdbff ? limit - 1 : limit)
}
