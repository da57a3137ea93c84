/** The name that an address suggests: "mara.quill(sales)@example.com" gives "mara quill". */
export const nameFromEmail = (email: string): string =>
  email
    .replace(/@.*/s, "")
    .replaceAll(/\([^)]*\)|[_.]/g, " ")
    .replace(/\s-\s.*/s, "")
    .replaceAll(/[\s-]+/g, " ")
    .trim()
    .toLowerCase()

export const initialsFor = (name: string | null | undefined, email: string | null | undefined): string => {
  const text = name?.trim() || nameFromEmail(email ?? "") || "?"
  // By code points: half of a letter outside the basic plane would show as a broken sign.
  const [first = [], ...rest] = text.split(/\s+/).map((word) => Array.from(word))
  const last = rest.at(-1)
  return (last ? [first[0], last[0]] : first.slice(0, 2)).join("").toUpperCase()
}
