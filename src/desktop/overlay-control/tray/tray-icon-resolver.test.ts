import { existsSync } from "node:fs"
import { join } from "node:path"
import { expect, it } from "vitest"
import { TrayState } from "#contract/overlay/tray.ts"
import { makeTrayIconResolver } from "./tray-icon-resolver.ts"

const assetsDir = join(import.meta.dirname, "../../assets")

it.each([
  ["darwin", true, ["idle-Template", "idle-Template", "no-audio-dark", "error-dark"]],
  ["linux", false, ["idle-Template", "idle-Template", "no-audio-light", "error-light"]],
  ["win32", true, ["win-idle", "win-idle", "win-no-audio", "win-error"]],
])("on %s, dark %s, has a file in both sizes for every state", (platform, dark, names) => {
  const paths = TrayState.literals.map(makeTrayIconResolver({ assetsDir, platform, isDark: () => dark }).resolve)
  expect(paths).toEqual(names.map((name) => join(assetsDir, `tray-${name}.png`)))
  expect(paths.flatMap((path) => [path, path.replace(".png", "@2x.png")]).filter((path) => !existsSync(path))).toEqual(
    [],
  )
})
