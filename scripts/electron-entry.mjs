// The entry that Electron loads under `npm run electron`. It sets folders of its own, because an installed Orvo has the
// same name and would share its data and its instance lock, and then starts the unchanged build.
import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { app } from "electron"

const home = app.getAppPath()
const userData = join(home, "user-data")
mkdirSync(userData, { recursive: true })
app.setPath("userData", userData)
app.setAppLogsPath(join(home, "logs"))

// No signal makes an app quit cleanly on Windows, so the launcher closes the channel between them.
process.once("disconnect", () => app.quit())

// Electron's own relaunch starts a detached process. The launcher would take that for a quit and stop the backend.
app.relaunch = () => writeFileSync(join(home, "relaunch"), "")

await import(new URL("../build/main/main.js", import.meta.url).href)
