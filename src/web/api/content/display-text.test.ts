/*
 * Checks the display-text helpers on hidden marks, line breaks and length limits.
 */
import { expect, test } from "vitest"
import {
  hasHiddenOrControlCharacters,
  hasLineBreak,
  sanitizeDisplayText,
  toSingleLine,
  truncateWithEllipsis,
} from "./display-text.ts"

test.each([
  ["  one\t\ntwo ", "one two"],
  ["Q\u200B3 \u202Eplan\u2069", "Q3 plan"],
  ["\uFB01le\u2028\u0085\uFF21", "file A"],
])("%j is shown as %j", (text, shown) => {
  expect(sanitizeDisplayText(text)).toBe(shown)
  // The same text is tested twice, because a global pattern that kept its `lastIndex` could miss
  // the second match.
  expect([text, text, shown].map(hasHiddenOrControlCharacters)).toEqual([true, true, false])
})

test("a single line keeps no line break of any kind, and no run of blanks", () => {
  const text = "a\r\nb\u0085c \u2029\td\v"
  expect(toSingleLine(text)).toBe("a b c d ")
  expect([text, "a\u0085b", "a\tb"].map(hasLineBreak)).toEqual([true, true, false])
})

// The emoji takes two units, so a cut at three would split it; it is dropped whole.
test.each([
  ["abc", "abc"],
  ["abcd", "abc…"],
  ["ab😀", "ab…"],
])("%j cut to three is %j", (text, cut) => {
  expect(truncateWithEllipsis(text, 3)).toBe(cut)
})
