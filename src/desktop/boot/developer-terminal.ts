import { readFileSync, rmSync, type Stats, unwatchFile, watchFile } from "node:fs"
import type { Unsubscribe } from "../common/listener-registry.ts"

const SENTINEL_POLL_MS = 500

/** A file that a developer writes to give a running development build a command. */
export interface Sentinel {
  readonly watch: (onWritten: () => void) => Unsubscribe
  /** Reads and deletes the file, so that the same command can be given again. Null if there is none. */
  readonly take: () => string | null
}

export interface DeveloperTerminal {
  readonly sentinel: (path: string) => Sentinel
  readonly onSignal: (handler: () => void) => Unsubscribe
  readonly log: (line: string) => void
}

const sentinel = (path: string): Sentinel => ({
  watch: (onWritten) => {
    // Deleting the file also reports a change, with a modification time of 0.
    const onChange = ({ mtimeMs }: Stats) => mtimeMs > 0 && onWritten()
    watchFile(path, { interval: SENTINEL_POLL_MS, persistent: false }, onChange)
    return () => unwatchFile(path, onChange)
  },
  take: () => {
    try {
      const text = readFileSync(path, "utf8")
      rmSync(path, { force: true })
      return text
    } catch {
      return null // Another build on this machine has taken it, or it is another user's.
    }
  },
})

/** Lets a developer control a running development build from a terminal. */
export const developerTerminal: DeveloperTerminal = {
  sentinel,
  onSignal: (handler) => {
    process.on("SIGUSR2", handler)
    return () => void process.off("SIGUSR2", handler)
  },
  log: (line) => void process.stdout.write(`${line}\n`),
}
