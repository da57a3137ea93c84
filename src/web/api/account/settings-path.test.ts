import { expect, test } from "vitest"
import { isSettingsPath } from "./settings-path.ts"

test("the settings are their path and what lies below it, not what begins with its letters", () => {
  expect(["/settings", "/settings/connectors", "/settingsx"].map(isSettingsPath)).toEqual([true, true, false])
})
