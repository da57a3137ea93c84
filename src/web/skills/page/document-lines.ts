export interface DocumentLine {
  /** Starts at 1. */
  readonly number: number
  /** The key that a front-matter line starts with, else empty. */
  readonly key: string
  readonly rest: string
}

const FENCE = /^---[ \t]*$/
const BLANK = /^[ \t]*$/
const KEY = /^[A-Za-z_][\w-]*(?=:)/

/** For display only: it never parses YAML, so it also shows a document that wouldn't import. */
const readLines = (text: string) => {
  const texts = text.replace(/^\uFEFF/, "").split(/\r?\n/)
  const opening = texts.findIndex((line) => !BLANK.test(line))
  const closing = FENCE.test(texts[opening] ?? "")
    ? texts.findIndex((line, index) => index >= opening + 2 && FENCE.test(line))
    : -1
  const lines = texts.map((line, index): DocumentLine => {
    const key = index > opening && index < closing ? (KEY.exec(line)?.[0] ?? "") : ""
    return { number: index + 1, key, rest: line.slice(key.length) }
  })
  return { texts, lines, opening, closing }
}

export const numberedLines = (text: string): ReadonlyArray<DocumentLine> => readLines(text).lines

/** `frontmatter` includes the fence lines. */
export const splitFrontmatter = (
  text: string,
): { readonly frontmatter: ReadonlyArray<DocumentLine> | null; readonly body: string } => {
  const { closing, lines, opening, texts } = readLines(text)
  if (closing < 0) return { frontmatter: null, body: text }
  const body = texts.slice(closing + 1).join("\n")
  return { frontmatter: lines.slice(opening, closing + 1), body: body.replace(/^\n/, "") }
}
