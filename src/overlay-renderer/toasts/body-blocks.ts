export interface BodyBlock {
  readonly kind: "list" | "text"
  readonly lines: ReadonlyArray<string>
}

const LONE_MARKER = /^[-*•]$/
const BULLET_START = /^[-*•]\s+/
const MORE_THAN_MARKERS = /[^-*•\s]/

/** A horizontal rule such as "- - -" isn't a bullet. */
const readLine = (line: string): { readonly kind: BodyBlock["kind"]; readonly content: string } =>
  BULLET_START.test(line) && MORE_THAN_MARKERS.test(line)
    ? { kind: "list", content: line.replace(BULLET_START, "") }
    : { kind: "text", content: line }

/** Splits an answer into paragraphs and bulleted lists. A blank line ends a paragraph, but never a list. */
export const toBodyBlocks = (text: string): ReadonlyArray<BodyBlock> => {
  const blocks: Array<{ readonly kind: BodyBlock["kind"]; readonly lines: Array<string> }> = []
  let followsBlankLine = false

  for (const line of text.split("\n").map((raw) => raw.trim())) {
    if (LONE_MARKER.test(line)) continue
    if (line === "") {
      followsBlankLine = true
      continue
    }
    const { content, kind } = readLine(line)
    const open = kind === "text" && followsBlankLine ? undefined : blocks.at(-1)
    followsBlankLine = false
    if (open?.kind === kind) open.lines.push(content)
    else blocks.push({ kind, lines: [content] })
  }

  return blocks.length === 0 && text.trim() !== "" ? [{ kind: "text", lines: [text.trim()] }] : blocks
}
