import { writeFileSync } from "node:fs"
import { join } from "node:path"

const EMPTY_APP = `
import { app, BrowserWindow } from "electron"
app.on("ready", async () => {
  await new BrowserWindow({ width: 1280, height: 800 }).loadURL("data:text/html,empty")
})
`

/** Writes an app with an empty page, the least that any app costs in the same shell. Gives its main file. */
export const writeEmptyApp = (folder: string): string => {
  const main = join(folder, "empty.mjs")
  writeFileSync(join(folder, "package.json"), '{ "name": "empty", "version": "1.0.0" }')
  writeFileSync(main, EMPTY_APP)
  return main
}
