import { expect, test } from "vitest"
import { isSettingsPath } from "./settings-path.ts"

test("only the settings' path and the paths below it count as settings, not others with the same prefix", () => {
  expect(["/settings", "/settings/connectors", "/settingsx"].map(isSettingsPath)).toEqual([true, true, false])
})
