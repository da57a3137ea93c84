import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs"
import { createRequire } from "node:module"
import { join, relative } from "node:path"
import { LOCAL_HOST_SUFFIX } from "../src/local/backend/hosts.ts"
import type { LocalBackend } from "../src/local/backend/server.ts"
import { ROOT } from "./builds.ts"
import { ExplainedFailure } from "./explained-failure.ts"
import { type RunningApp, STATE } from "./local-orvo.ts"

/** The app folder that is passed to Electron. `electron-entry.mjs` also keeps the app's data there. */
const HOME = join(STATE, "electron")
const RELAUNCH_REQUEST = join(HOME, "relaunch")

/** In plain Node, Electron's package exports the path of its program, which it downloads if necessary. */
export const requireElectron = (): string => {
  try {
    return createRequire(import.meta.url)("electron") as string
  } catch {
    throw new ExplainedFailure('Electron could not be downloaded; see above. "npm start" runs Orvo without it.')
  }
}

/** Electron reads the app's name and version from the `package.json` in the app folder. */
const writeAppFolder = (): void => {
  const { name, productName, version } = JSON.parse(readFileSync(join(ROOT, "package.json"), "utf8"))
  const main = relative(HOME, join(import.meta.dirname, "electron-entry.mjs"))
  mkdirSync(HOME, { recursive: true })
  writeFileSync(join(HOME, "package.json"), JSON.stringify({ name, productName, version, type: "module", main }))
}

/** Starts the build in the real Electron, and restarts it when the app relaunches itself. */
export const launchElectron = (
  program: string,
  backend: LocalBackend,
  env: Readonly<Record<string, string>>,
): RunningApp & { readonly quit: () => void } => {
  writeAppFolder()
  const args = [
    HOME,
    `--host-resolver-rules=MAP *${LOCAL_HOST_SUFFIX} ${backend.tlsAddress}`,
    `--ignore-certificate-errors-spki-list=${backend.fingerprint}`,
  ]
  const start = () => {
    rmSync(RELAUNCH_REQUEST, { force: true })
    return spawn(program, args, {
      stdio: ["inherit", "inherit", "inherit", "ipc"],
      env: { ...process.env, ...env, ORVO_DEV_CERTIFICATE: backend.fingerprint },
    })
  }
  let child = start()
  const followToEnd = async (): Promise<number | null> => {
    await once(child, "exit")
    if (!existsSync(RELAUNCH_REQUEST)) return child.exitCode
    child = start()
    return followToEnd()
  }
  return {
    home: HOME,
    exited: followToEnd(),
    get process() {
      return child
    },
    quit: () => void (child.connected && child.disconnect()),
  }
}
