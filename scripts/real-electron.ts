import { spawn, spawnSync } from "node:child_process"
import { existsSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { LOCAL_HOST_SUFFIX } from "../src/local/backend/hosts.ts"
import type { LocalBackend } from "../src/local/backend/server.ts"
import { ROOT } from "./builds.ts"

/** On macOS and Windows the same build runs in the real shell, which is downloaded at the first start. */
export const startElectron = async (backend: LocalBackend, env: Readonly<Record<string, string>>) => {
  const folder = join(ROOT, "node_modules/electron")
  const pathFile = join(folder, "path.txt")
  if (!existsSync(pathFile)) {
    console.log("Downloading Electron (once, about 100 MB) …")
    const { status } = spawnSync(process.execPath, [join(folder, "install.js")], { stdio: "inherit" })
    if (status !== 0) throw new Error("Electron could not be downloaded.")
  }
  const program = join(folder, "dist", readFileSync(pathFile, "utf8"))
  const child = spawn(
    program,
    [
      ROOT,
      `--host-resolver-rules=MAP *${LOCAL_HOST_SUFFIX} ${backend.tlsAddress}`,
      `--ignore-certificate-errors-spki-list=${backend.fingerprint}`,
    ],
    { stdio: "inherit", env: { ...process.env, ...env, ORVO_DEV_CERTIFICATE: backend.fingerprint } },
  )
  return { process: child, exited: new Promise<number | null>((resolve) => child.once("exit", resolve)) }
}
