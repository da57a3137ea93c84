import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { onTestFinished } from "vitest"

/** An empty folder that goes when the test ends. */
export const makeScratchFolder = (): string => {
  const folder = mkdtempSync(join(tmpdir(), "orvo-test-"))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}
