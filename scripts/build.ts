import { rmSync } from "node:fs"
import { join } from "node:path"
import { build } from "vite"
import { builds, ROOT } from "./builds.ts"

export const buildAll = async (): Promise<void> => {
  rmSync(join(ROOT, "build"), { recursive: true, force: true })
  await Promise.all(Object.values(builds).map((config) => build(config("once"))))
}

if (import.meta.main) await buildAll()
