import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { build } from "vite"
import { type LaunchedDesktop, launchDesktop, type LaunchOptions } from "#local/desktop-shell/launch.ts"
import { builds } from "../../../scripts/builds.ts"
import { requireChromium } from "../../../scripts/machine.mjs"

/** Builds a small main program, version 1.0.0, in the same way as the real one and with the real bridges. */
export const buildTestApp = async (entry: string, files: Readonly<Record<string, string>>) => {
  const folder = await mkdtemp(join(tmpdir(), "orvo-test-app-"))
  const descriptor = JSON.stringify({ name: "orvo", version: "1.0.0", type: "module" })
  for (const [path, text] of Object.entries({ ...files, "package.json": descriptor })) {
    await mkdir(dirname(join(folder, path)), { recursive: true })
    await writeFile(join(folder, path), text)
  }
  const outDir = join(folder, "main")
  const program = builds["main process"]("once")
  const configs = [
    { ...program, build: { ...program.build, ssr: join(import.meta.dirname, `${entry}.ts`) } },
    builds["main bridge"]("once"),
    builds["overlay bridge"]("once"),
  ]
  await Promise.all(configs.map((config) => build({ ...config, build: { ...config.build, outDir } })))

  const launched: Array<LaunchedDesktop> = []
  return {
    folder,
    launch: async (options: Partial<LaunchOptions>): Promise<LaunchedDesktop> => {
      const main = join(outDir, `${entry}.js`)
      const desktop = await launchDesktop({ main, chromium: requireChromium(), home: join(folder, "home"), ...options })
      launched.push(desktop)
      return desktop
    },
    remove: async (): Promise<void> => {
      for (const desktop of launched) desktop.process.kill("SIGKILL")
      await Promise.all(launched.map(({ exited }) => exited))
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
export type TestApp = Awaited<ReturnType<typeof buildTestApp>>
