// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { isSameOriginPath } from "./same-origin-path.ts"

test.each([
  ["/threads/1?tab=notes#end", true],
  ["/", true],
  ["threads", false],
  ["https://evil.example/", false],
  ["//evil.example", false],
  ["/\\evil.example", false],
  ["/\t/evil.example", false],
  ["/\n/evil.example", false],
])("%j: %s", (path, isAccepted) => expect(isSameOriginPath(path)).toBe(isAccepted))
