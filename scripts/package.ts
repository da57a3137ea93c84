import { globSync, statSync } from "node:fs"
import { join } from "node:path"
import { validateConfiguration } from "app-builder-lib/out/util/config/config.js"
import { DebugLogger } from "builder-util"
import { build } from "electron-builder"
import { buildAll } from "./build.ts"
import { ROOT } from "./builds.ts"
import { runOrExplain } from "./explained-failure.ts"
import { packaging } from "./packaging.ts"
import { requireDeployment } from "./require-deployment.ts"

const listContents = (): void => {
  const folders = [...packaging.extraResources, ...packaging.mac.extraResources, ...packaging.win.extraFiles]
  const files = globSync([...packaging.files, ...folders.flatMap(({ from }) => [from, `${from}/**`])], { cwd: ROOT })
    .map((path) => ({ path, stats: statSync(join(ROOT, path)) }))
    .filter(({ stats }) => stats.isFile())
  for (const { path, stats } of files) console.log(`${(stats.size / 1000).toFixed(1).padStart(9)} kB  ${path}`)
  const total = files.reduce((sum, { stats }) => sum + stats.size, 0)
  console.log(`${(total / 1000).toFixed(1).padStart(9)} kB  in ${files.length} files`)
}

/**
 * `npm run package` builds the installers for the current system, macOS or Windows. On Linux it validates the
 * configuration and lists the files that an installer would contain.
 */
await runOrExplain(async () => {
  const config = { ...packaging, ...requireDeployment(process.argv.slice(2), process.env) }
  await buildAll()
  await validateConfiguration(config, new DebugLogger(false))
  listContents()
  if (process.platform === "linux")
    console.log("\nInstallers are made on macOS and Windows; the configuration is valid.")
  else await build({ projectDir: ROOT, config })
})
