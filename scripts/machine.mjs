// Runs on the machine's own Node, before anything is installed: only Node's modules here.
import { spawnSync } from "node:child_process"
import { accessSync, constants } from "node:fs"
import { delimiter, join } from "node:path"

const NAMES = ["chromium-headless-shell", "chromium", "chromium-browser", "google-chrome-stable", "google-chrome"]
const PLACES = [
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
]

const isProgram = (path) => {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false // Not there, or not for us.
  }
}

/** The browser that draws the local desktop and runs the browser tests. `ORVO_CHROMIUM` names another. */
export const findChromium = () => {
  if (process.env.ORVO_CHROMIUM) return process.env.ORVO_CHROMIUM
  const folders = (process.env.PATH ?? "").split(delimiter)
  return [...NAMES.flatMap((name) => folders.map((folder) => join(folder, name))), ...PLACES].find(isProgram)
}

const canInstall = () => process.platform === "linux" && process.getuid?.() === 0 && isProgram("/usr/bin/apt-get")

/** Gives Chromium's path; on Debian, as root, it installs what is missing. */
export const requireChromium = () => {
  const found = findChromium()
  if (found) return found
  if (!canInstall()) {
    console.error(
      "Orvo needs Chromium to draw its local desktop, and found none.\n" +
        "  Debian, Ubuntu:  sudo apt-get install chromium-headless-shell   (or chromium)\n" +
        "  elsewhere:       install Chrome, or name a Chromium in ORVO_CHROMIUM",
    )
    process.exit(1)
  }
  console.log("Installing Chromium from Debian's packages (about half a minute) …")
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" }
  for (const args of [["update"], ["install", "--yes", "--no-install-recommends", "chromium-headless-shell"]]) {
    const { status, stderr } = spawnSync("apt-get", ["--quiet=2", ...args], { env, encoding: "utf8" })
    if (status === 0) continue
    console.error(`apt-get ${args.join(" ")} failed:\n${stderr}`)
    process.exit(1)
  }
  return findChromium()
}
