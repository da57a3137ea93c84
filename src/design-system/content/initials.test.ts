/*
 * Checks the choice of initials: first and last word, two letters of a single word, the address if
 * the name is blank, and finally `?`.
 */
import { expect, test } from "vitest"
import { initialsFor } from "./initials.ts"

test.each([
  ["  mara jo  quill ", "x@example.com", "MQ"],
  ["Ida", null, "ID"],
  ["é", null, "É"],
  ["𠮷田 太郎", null, "𠮷太"],
  [" ", "tomas_berg@example.com", "TB"],
  [null, "ines-maria.roth(sales)@example.com", "IR"],
  [null, "noor - Quennby Ltd", "NO"],
  [null, "_.@example.com", "?"],
  [null, null, "?"],
])("%j with the address %j gives %s", (name, email, initials) => expect(initialsFor(name, email)).toBe(initials))
