/** Derives a name from an e-mail address: "mara.quill(sales)@example.com" gives "mara quill". */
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
  // Split by code points, because half of a surrogate pair would show as a replacement character.
  const [first = [], ...rest] = text.split(/\s+/).map((word) => Array.from(word))
  const last = rest.at(-1)
  return (last ? [first[0], last[0]] : first.slice(0, 2)).join("").toUpperCase()
}
