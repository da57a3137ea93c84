import { expect, test } from "vitest"
import { boundedField } from "./renderer-console-forwarder.ts"

test.each([
  ["short enough", "token=abc", 9, "token=abc"],
  ["short enough once masked", `token=${"s".repeat(40)}`, 20, "token=<redacted>"],
  ["cut between a surrogate pair", "abc😀def", 4, "abc…[truncated]"],
  [
    "cut where the secret alone wouldn't be recognised",
    `bearer ${"s".repeat(16)} and more`,
    18,
    "bearer <redacted> …[truncated]",
  ],
])("a field that is %s", (_name, value, limit, expected) => {
  expect(boundedField(value, limit)).toBe(expected)
})
