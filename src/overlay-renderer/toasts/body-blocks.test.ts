import { expect, test } from "vitest"
import { toBodyBlocks } from "./body-blocks.ts"

const list = (...lines: Array<string>) => ({ kind: "list", lines })
const text = (...lines: Array<string>) => ({ kind: "text", lines })

test.each([
  ["- a\r\n\r\n*  b\n • c", [list("a", "b", "c")]],
  ["a\nb\n\nc", [text("a", "b"), text("c")]],
  ["a\n- b\nc", [text("a"), list("b"), text("c")]],
  ["-a\n- -\n1. b", [text("-a", "- -", "1. b")]],
  ["a\n-\nb\n\n*\nc", [text("a", "b"), text("c")]],
  [" -\n• ", [text("-\n•")]],
  [" \n", []],
])("%j", (body, blocks) => {
  expect(toBodyBlocks(body)).toEqual(blocks)
})
