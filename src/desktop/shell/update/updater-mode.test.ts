import { expect, test } from "vitest"
import { resolveUpdaterMode } from "./updater-mode.ts"

const INSTALLED = "/Applications/Orvo.app/Contents/MacOS/Orvo"
const AUTO = { _tag: "AutoStage" }
const managed = (reason: string) => ({ _tag: "Managed", reason })

test.each([
  ["win32", "C:\\Orvo.exe", {}, AUTO],
  ["darwin", INSTALLED, { "/": "EROFS" }, AUTO],
  ["darwin", INSTALLED, { "/Applications/Orvo.app": "EACCES" }, managed("denied")],
  ["darwin", INSTALLED, { "/Applications": "EPERM" }, managed("denied")],
  ["darwin", INSTALLED, { "/Applications": "EIO" }, managed("probe-failed")],
  ["darwin", "/Orvo.app/Orvo", { "/": "EROFS" }, managed("read-only")],
  ["darwin", "/Outer.app/Orvo.app/Orvo", { "/Outer.app/Orvo.app": "EROFS" }, managed("read-only")],
  ["darwin", "/usr/bin/orvo.app", {}, managed("probe-failed")],
])("on %s at %s with the errors %j", (platform, executablePath, errors: Record<string, string>, expected) => {
  const checkWriteAccess = (folder: string) => {
    if (errors[folder]) throw Object.assign(new Error("no access"), { code: errors[folder] })
  }
  expect(resolveUpdaterMode({ platform, executablePath, checkWriteAccess })).toEqual(expected)
})
