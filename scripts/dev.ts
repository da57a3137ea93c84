import { join } from "node:path"
import { build, createServer } from "vite"
import { startBackend } from "../src/local/backend/server.ts"
import { type LaunchedDesktop, launchDesktop } from "../src/local/desktop-shell/launch.ts"
import { buildAll } from "./build.ts"
import { builds, ROOT, webAppPlugins, webAppRoot } from "./builds.ts"
import { hostsOf } from "./local-hosts.ts"
import { requireChromium } from "./machine.mjs"
import { DESKTOP_PORT, WEB_PORT } from "./ports.ts"

/**
 * `npm run dev`: Orvo while it is being written. A change of the web app shows at once in the browser and, a moment later,
 * on the desktop; a change of the main process starts the desktop app again.
 */
interface Watcher {
  readonly on: (event: "event", listener: (event: { readonly code: string }) => void) => void
}

const chromium = requireChromium()
const state = join(ROOT, ".local")
await buildAll()
const backend = await startBackend({ keyFile: join(state, "backend/signing-key.pem") })

const web = await createServer({
  configFile: false,
  root: webAppRoot,
  plugins: webAppPlugins(),
  server: {
    host: "127.0.0.1",
    port: WEB_PORT,
    proxy: Object.fromEntries(
      ["/api", "/health", "/authorize", "/oauth", "/flags", "/env-config.js"].map((path) => [
        path,
        { target: backend.origin, ws: true },
      ]),
    ),
  },
})
await web.listen()

const launch = () =>
  launchDesktop({
    main: join(ROOT, "build/main/main.js"),
    chromium,
    home: join(state, "desktop"),
    hosts: hostsOf(backend),
    port: DESKTOP_PORT,
  })

let desktop: LaunchedDesktop = await launch()
let restarting: Promise<void> | undefined
const restart = async () => {
  desktop.process.kill("SIGTERM")
  await desktop.exited
  desktop = await launch()
}

const actions: Record<keyof typeof builds, () => Promise<void>> = {
  "web app": () => desktop.perform({ do: "reload-pages" }),
  "main bridge": () => desktop.perform({ do: "reload-pages" }),
  "main process": restart,
}
for (const [name, config] of Object.entries(builds)) {
  const watcher = (await build(config("watch"))) as unknown as Watcher
  let isFirst = true
  watcher.on("event", ({ code }) => {
    if (code !== "END") return
    if (isFirst) return void (isFirst = false) // The build that was just made.
    console.log(`The ${name} has changed.`)
    restarting = (restarting ?? Promise.resolve()).then(actions[name as keyof typeof builds]).catch(console.error)
  })
}

console.log(`
  Orvo runs, and follows what you write.
    The desktop, live:      ${desktop.address}
    The web app, browser:   http://127.0.0.1:${WEB_PORT}/
  Ctrl+C ends both.
`)

const stop = async () => {
  await restarting
  await desktop.exited
  await web.close()
  await backend.stop()
  process.exit(0)
}
process.on("SIGINT", () => void stop())
process.on("SIGTERM", () => {
  desktop.process.kill("SIGTERM")
  void stop()
})
