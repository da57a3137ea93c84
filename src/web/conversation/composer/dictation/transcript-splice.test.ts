import { expect, test } from "vitest"
import { spliceTranscript } from "./transcript-splice.ts"

test.each([
  ["abc[]def", "hello", "", "abc hello[] def"],
  ["abc [old]\ndef", "hello", " there ", "abc hello there[]\ndef"],
  ["[]", "", "hello", "hello[]"],
  ["abc[old]def", "", " ", "abc[old]def"],
])("%j with %j and %j gives %j", (draft, committed, interim, expected) => {
  const [before = "", selected = "", after = ""] = draft.split(/[[\]]/)
  const {
    selectionEnd: to,
    selectionStart: from,
    text,
  } = spliceTranscript({ before, selected, after }, committed, interim)
  expect(`${text.slice(0, from)}[${text.slice(from, to)}]${text.slice(to)}`).toBe(expected)
})
