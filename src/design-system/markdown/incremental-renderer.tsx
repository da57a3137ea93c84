import { Fragment, type ReactElement, type ReactNode } from "react"
import { type MarkdownOptions, renderMarkdown, type SyntaxNode } from "./render-markdown.ts"

const ENDS_IN_BLANK_LINE = /\n[ \t]*\r?\n$/

/** A link or footnote definition changes how text anywhere else in the document is read. */
const hasDefinition = ({ type, children = [] }: SyntaxNode): boolean =>
  type === "definition" || type === "footnoteDefinition" || children.some(hasDefinition)

/**
 * Whether the document ends in a block that may still be open, such as a fence: the parser then reads what follows as
 * part of it.
 */
const endsInLiteral = ({ type, children = [] }: SyntaxNode): boolean =>
  type === "code" || type === "html" || children.slice(-1).some(endsInLiteral)

/**
 * The length of the start of `source` that no further text can change: up to the last unindented block that follows a
 * blank line and whose first line is complete. An incomplete line may still join the list above ("2" becomes "2. x").
 */
const settledLengthOf = (source: string, { children = [] }: SyntaxNode): number => {
  // The parser drops a byte-order mark at the start of its input only, and leaves it out of its offsets.
  if (source.includes("\uFEFF")) return 0
  for (let index = children.length - 1; index > 0; index--) {
    if (endsInLiteral(children[index - 1]!)) continue
    const offset = children[index]!.position?.start.offset ?? 0
    const isUnindented = /\S/.test(source.charAt(offset))
    if (isUnindented && source.includes("\n", offset) && ENDS_IN_BLANK_LINE.test(source.slice(0, offset))) return offset
  }
  return 0
}

/**
 * Renders successive versions of a growing text. Settled blocks are parsed once and keep their elements, so React skips
 * them; only the tail is parsed again. The result is the same as that of rendering the whole text.
 */
export const makeIncrementalRenderer = (options: MarkdownOptions) => {
  let settledText = ""
  let settledBlocks: ReadonlyArray<ReactElement> = []

  const reset = () => {
    settledText = ""
    settledBlocks = []
  }

  /** Keyed by its offset, so that a tail keeps its DOM nodes, and a selection in them, when it settles. */
  const nextBlock = (content: ReactNode) => <Fragment key={settledText.length}>{content}</Fragment>

  const render = (text: string, mayGrow: boolean): ReadonlyArray<ReactElement> => {
    if (!text.startsWith(settledText)) reset()
    const tail = text.slice(settledText.length)
    const { content, tree } = renderMarkdown(tail, options)
    const mustBeWhole = hasDefinition(tree)
    if (mustBeWhole && settledText !== "") {
      reset()
      return render(text, false)
    }

    const settling = mayGrow && !mustBeWhole ? tail.slice(0, settledLengthOf(tail, tree)) : ""
    if (settling === "") return [...settledBlocks, nextBlock(content)]
    settledBlocks = [...settledBlocks, nextBlock(renderMarkdown(settling, options).content)]
    settledText += settling
    return render(text, false)
  }
  return render
}
