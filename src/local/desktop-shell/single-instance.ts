import { mkdirSync, readdirSync, readFileSync, rmSync, watch, writeFileSync } from "node:fs"
import { join } from "node:path"
import { setting } from "./setting.ts"

const lockFile = join(setting.folders.home, "running")
const launches = join(setting.folders.home, "launches")

const isAlive = (pid: number): boolean => {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false // The process no longer exists. It was killed and has left its lock file.
  }
}

/** Whether another process already uses this desktop's folder. */
export const isTaken = (): boolean => {
  try {
    return isAlive(Number(readFileSync(lockFile, "utf8")))
  } catch {
    return false // There is no lock file.
  }
}

/**
 * The first process creates a lock file with its id. Later ones write their arguments to a folder that the first
 * watches.
 */
export const requestLock = (onSecondLaunch: (argv: Array<string>) => void): boolean => {
  mkdirSync(launches, { recursive: true })
  for (;;) {
    try {
      writeFileSync(lockFile, String(process.pid), { flag: "wx" })
      break
    } catch {
      const owner = Number(readFileSync(lockFile, "utf8"))
      if (owner === process.pid) return true
      if (isAlive(owner)) {
        writeFileSync(join(launches, `${process.pid}.json`), JSON.stringify(process.argv))
        return false
      }
      rmSync(lockFile, { force: true })
    }
  }
  process.on("exit", () => rmSync(lockFile, { force: true }))
  for (const name of readdirSync(launches)) rmSync(join(launches, name))
  const read = () => {
    for (const name of readdirSync(launches)) {
      const path = join(launches, name)
      const text = readFileSync(path, "utf8")
      if (text === "") continue // The file is still being written. Another event follows.
      rmSync(path)
      onSecondLaunch(JSON.parse(text) as Array<string>)
    }
  }
  watch(launches, read).unref()
  return true
}
