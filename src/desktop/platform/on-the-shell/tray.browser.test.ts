import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { buildTestApp } from "./test-app.fixture.ts"

test("the tray, a global shortcut and the appearance reach the app through their adapters", async () => {
  const app = await buildTestApp("tray-app.fixture", {})
  onTestFinished(app.remove)
  const desktop = await app.launch({ env: { ASSETS: join(import.meta.dirname, "../../assets") } })
  const tray = async () => (await desktop.describe()).tray[0]

  await expect.poll(tray).toMatchObject({
    isTemplate: true,
    items: [
      { id: "recording", type: "normal", enabled: true },
      { id: "live", label: "Q&A", enabled: false },
      { id: "", type: "separator" },
      { id: "toggle", type: "checkbox", checked: true, icon: "" },
    ],
  })
  const icons = (await tray())?.items.map(({ icon }) => icon)
  expect(new Set(icons).size, "a disc, a ring and none").toBe(3)

  await desktop.perform({ do: "click-tray" })
  await desktop.perform({ do: "choose", menu: "tray", path: [0] })
  await desktop.perform({ do: "press-shortcut", accelerator: "CommandOrControl+Shift+R" })
  await desktop.perform({ do: "set-dark", dark: false })
  await expect.poll(tray).toMatchObject({ toolTip: "icon, row, shortcut, light" })
})
