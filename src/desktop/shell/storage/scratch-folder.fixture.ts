import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { onTestFinished } from "vitest"

/** The mode of a file that only its owner can access. Windows has no such bits, and reports only "writable". */
export const OWNER_ONLY_MODE = process.platform === "win32" ? 0o666 : 0o600

/** An empty folder that is removed when the test ends. */
export const makeScratchFolder = (): string => {
  const folder = mkdtempSync(join(tmpdir(), "orvo-test-"))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}
