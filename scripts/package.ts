import { existsSync, globSync, statSync } from "node:fs"
import { join } from "node:path"
import { validateConfiguration } from "app-builder-lib/out/util/config/config.js"
import { DebugLogger } from "builder-util"
import { build } from "electron-builder"
import { buildAll } from "./build.ts"
import { ROOT } from "./builds.ts"
import { packaging } from "./packaging.ts"
import { RECORDING_SDK_FOLDER } from "./recording-sdk.ts"

/**
 * `npm run package` builds the installer for the current system, macOS or Windows. On Linux it validates the
 * configuration and lists the files that an installer would contain.
 */
await buildAll()
if (!existsSync(RECORDING_SDK_FOLDER)) throw new Error("An installer needs the recording SDK.")
await validateConfiguration(packaging, new DebugLogger(false))

const patterns = [
  ...packaging.files.filter((pattern) => !pattern.startsWith("!")),
  ...packaging.extraResources.map(({ from }) => `${from}/**`),
]
const files = globSync(patterns, { cwd: ROOT })
  .map((path) => ({ path, stats: statSync(join(ROOT, path)) }))
  .filter(({ stats }) => stats.isFile())
for (const { path, stats } of files) console.log(`${(stats.size / 1000).toFixed(1).padStart(9)} kB  ${path}`)
const total = files.reduce((sum, { stats }) => sum + stats.size, 0)
console.log(`${(total / 1000).toFixed(1).padStart(9)} kB  in ${files.length} files`)

if (process.platform === "linux") console.log("\nInstallers are made on macOS and Windows; the configuration is valid.")
else await build({ projectDir: ROOT, config: packaging })
