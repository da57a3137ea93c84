import { isLineBreak, renderMarkdown, type SyntaxNode } from "./render-markdown.ts"

const LINES = new Set(["root", "blockquote", "list", "listItem", "table", "footnoteDefinition"])

const textOf = ({ alt, children = [], type, value }: SyntaxNode): string => {
  if (type === "break" || (type === "html" && isLineBreak(value!))) return "\n"
  const separator = LINES.has(type) ? "\n" : type === "tableRow" ? ", " : ""
  return value ?? alt ?? children.map(textOf).join(separator)
}

/** The words of a Markdown text, as they are read out: without its marks and URLs, and with a line for each block. */
export const markdownPlainText = (source: string): string =>
  textOf(renderMarkdown(source, { media: false }).tree) || source
