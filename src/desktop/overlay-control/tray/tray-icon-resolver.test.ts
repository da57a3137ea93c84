/*
 * Runs the icon resolver over the tray states on three platforms and compares the paths with the
 * expected names. It also looks for the files on disk, so a missing image fails here.
 */
import { existsSync } from "node:fs"
import { join } from "node:path"
import { expect, it } from "vitest"
import { TrayState } from "#contract/overlay/tray.ts"
import { makeTrayIconResolver } from "./tray-icon-resolver.ts"

const assetsDir = join(import.meta.dirname, "../../assets")

it.each([
  ["darwin", true, ["idle-Template.png", "idle-Template.png", "no-audio-dark.png", "error-dark.png"]],
  ["linux", false, ["idle-Template.png", "idle-Template.png", "no-audio-light.png", "error-light.png"]],
  ["win32", true, ["win-idle.ico", "win-idle.ico", "win-no-audio.ico", "win-error.ico"]],
])("on %s, dark %s, has a file in every size for every state", (platform, dark, names) => {
  const paths = TrayState.literals.map(makeTrayIconResolver({ assetsDir, platform, isDark: () => dark }).resolve)
  expect(paths).toEqual(names.map((name) => join(assetsDir, `tray-${name}`)))
  // An `.ico` path contains no ".png", so the replacement leaves it unchanged and the same file is
  // looked up twice.
  expect(paths.flatMap((path) => [path, path.replace(".png", "@2x.png")]).filter((path) => !existsSync(path))).toEqual(
    [],
  )
})
