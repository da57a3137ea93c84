import type { ReactNode } from "react"
import { renderToStaticMarkup } from "react-dom/server"
import { expect, test } from "vitest"
import { makeIncrementalRenderer } from "./incremental-renderer.tsx"
import { renderMarkdown } from "./render-markdown.ts"

const OPTIONS = { media: true }

/** Without the line feeds that the parser puts between blocks, which aren't drawn. */
const htmlOf = (node: ReactNode) => renderToStaticMarkup(node).replace(/(?<=>|^)\n+(?=<|$)/g, "")

test.each([
  ["paragraphs and headings", "# One\ntext\n\nTwo\n===\n\nthree\n---\n\n---\n\n**bold\n\nnot bold**\n\nend"],
  ["a fence with blank lines", "a\n\n```js\none\n\n# two\n\n```\n\nb\n\n~~~~\n```\n\n~~~\n\nopen\n"],
  ["a loose list", "a\n\n1. one\n\n2. two\n\n   more\n\n10. ten\n\n2 apples\n\n- x\n\n- - -\n\n- y\n\n-z\n\nend"],
  ["a fence left open in a list", "- a\n\n  ```\n  code\n\n\nout\n\n> ```\n> code\n\nout\n\nend"],
  ["indented code", "a\n\n    one\n\n    two\n\n2. after\n\n\tthree\n\n-\n\n  b\n\nend"],
  ["indented code after an empty list item", "-\n\n    one\n    two\n-\n\nend"],
  ["quotes", "> a\nlazy\n\n> b\n>\n> - c\n\n   > d\n\nend"],
  ["tables", "a\n\n| x | y |\n|---|:-:|\n| 1 | 2 |\n\nb\nx | y\n-|-\n\nend"],
  ["HTML", "a\n\n<pre>\n\n*b*\n\n</pre>\n\n<!--\n\nc\n\n-->\n\n<div>\n*d*\n\n*e*\n\nend"],
  ["a late link definition", "[a] and [b]\n\ntwo\n\nthree\n\n> [a]: https://example.com\n\n[b]: not a link\n\n[a]\n"],
  ["a definition that turns into text", "[a]\n\ntwo\n\n[a]: b c\n\nthree\n\nend"],
  ["footnotes", "a[^1]\n\nb[^2]\n\nc\n\n[^2]: two\n\n    more\n\n[^1]: one\n\nend[^1]"],
  ["Windows line ends", "a\r\n\r\n- b\r\n\r\n- c\r\n \r\nd\r\n\r\nend"],
  ["byte-order marks", "\uFEFFa\n\n# b\n\n\uFEFF# c\n\nd\n\nend"],
])("every prefix of a streamed text renders as it would whole: %s", (_name, text) => {
  for (const step of [1, 7]) {
    const render = makeIncrementalRenderer(OPTIONS)
    for (let length = 0; length < text.length + step; length += step) {
      const prefix = text.slice(0, length)
      expect({ prefix, html: htmlOf(render(prefix, true)) }).toEqual({
        prefix,
        html: htmlOf(renderMarkdown(prefix, OPTIONS).content),
      })
    }
  }
})

test("settled blocks are reused while the text grows, and dropped when it is replaced", () => {
  const render = makeIncrementalRenderer(OPTIONS)
  const [settled] = render("one\n\ntwo\n", true)
  expect(render("one\n\ntwo\n\nthree\n", true)[0]).toBe(settled)
  expect(htmlOf(render("other", true))).toBe("<p>other</p>")
})
