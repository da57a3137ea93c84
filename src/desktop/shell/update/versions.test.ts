import { expect, test } from "vitest"
import { isStagedVersionNewer, meetsVersionFloor, parseVersion } from "./versions.ts"

test("reads a version without its build metadata", () => {
  expect(parseVersion(" 1.20.3-rc.1+build-5 ")).toEqual({ major: 1, minor: 20, patch: 3, prerelease: ["rc", "1"] })
})

test.each(["", "01.2.3", "1.2", "1.2.3.4", "1.2.3-", "1.2.3-a..b", "1.2.3-ä", "v1.2.3"])(
  "%j isn't a version",
  (text) => {
    expect(parseVersion(text)).toBeUndefined()
    expect([isStagedVersionNewer(text, "0.0.0"), isStagedVersionNewer("9.0.0", text)]).toEqual([false, false])
  },
)

test("orders versions", () => {
  const rising = "0.9.9 1.0.0-2 1.0.0-10 1.0.0-Z 1.0.0-a 1.0.0-a.1 1.0.0-a.b 1.0.0-b 1.0.0 1.0.1 1.2.0 1.10.0".split(
    " ",
  )
  for (const [place, version] of rising.entries()) {
    expect(rising.filter((other) => isStagedVersionNewer(version, other))).toEqual(rising.slice(0, place))
  }
})

test.each([
  ["1.3.9", "v1.4.0", false],
  ["1.4.0-beta", "v1.4.0", true],
  ["soon", "1.4.0", false],
  ["soon", "no floor", true],
])("%s meets the floor %s: %s", (version, floor, expected) => {
  expect(meetsVersionFloor(version, floor)).toBe(expected)
})
