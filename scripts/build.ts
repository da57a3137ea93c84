import { rmSync } from "node:fs"
import { join } from "node:path"
import { build } from "vite"
import { builds, ROOT } from "./builds.ts"
import { bundledIconSets } from "./bundle-icons.ts"
import { writeLicenses } from "./licenses.ts"
import { provideNativeModules } from "./native-modules.ts"
import { provideRecordingSdk } from "./recording-sdk.ts"

export const prepareBuild = async (): Promise<void> => {
  rmSync(join(ROOT, "build"), { recursive: true, force: true })
  await provideRecordingSdk(process.env) // First, because its digests are compiled into the main process.
  provideNativeModules(process.env)
}

export const buildAll = async (): Promise<void> => {
  await prepareBuild()
  await Promise.all(Object.values(builds).map((config) => build(config("once"))))
  writeLicenses(bundledIconSets())
}

if (import.meta.main) await buildAll()
