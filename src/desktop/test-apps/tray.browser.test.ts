import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { nativeImage } from "#local/desktop-shell/images.ts"
import { drawLiveDot, LIVE_DOT_SIZE, type LiveDot } from "../platform/live-dot-bitmap.ts"
import { buildTestApp } from "./test-app.fixture.ts"

const iconOf = (dot: LiveDot) =>
  nativeImage.createFromBitmap(drawLiveDot(dot), { width: LIVE_DOT_SIZE, height: LIVE_DOT_SIZE }).toDataURL()

test("the tray, a global shortcut and the appearance reach the app through their adapters", async () => {
  const app = await buildTestApp("tray-app.fixture", {})
  onTestFinished(app.remove)
  const desktop = await app.launch({ env: { ASSETS: join(import.meta.dirname, "../assets") } })
  const tray = async () => (await desktop.describe()).tray[0]

  await expect.poll(tray).toMatchObject({
    isTemplate: true,
    items: [
      { id: "recording", type: "normal", enabled: true, icon: iconOf("live-dot") },
      { id: "live", label: "Q&A", enabled: false, icon: iconOf("live-dot-hollow") },
      { id: "", type: "separator" },
      { id: "toggle", type: "checkbox", checked: true, icon: "" },
    ],
  })

  await desktop.perform({ do: "click-tray" })
  await desktop.perform({ do: "choose", menu: "tray", path: [0] })
  await desktop.perform({ do: "press-shortcut", accelerator: "CommandOrControl+Shift+R" })
  await desktop.perform({ do: "set-dark", dark: false })
  await expect.poll(tray).toMatchObject({ toolTip: "icon, row, shortcut, light" })
})
