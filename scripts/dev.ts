import { build, createServer } from "vite"
import { startBackend } from "../src/local/backend/server.ts"
import { buildAll } from "./build.ts"
import { builds, webAppPlugins, webAppRoot } from "./builds.ts"
import { serveGallery } from "./gallery.ts"
import { launchOrvo, SIGNING_KEY_FILE } from "./local-orvo.ts"
import { requireChromium } from "./machine.mjs"
import { DESKTOP_PORT, runOrExplain, WEB_PORT } from "./ports.ts"

/**
 * `npm run dev`: Orvo while it is being written. A change of the web app shows at once in the browser and, a moment later,
 * on the desktop; a change of the main process starts the desktop app again.
 */
interface Watcher {
  readonly on: (event: "event", listener: (event: { readonly code: string }) => void) => void
}

/** The web app's source files are served from the same root, and it has a folder "flags" of its own. */
const FLAG_PATHS = ["/flags/client", "/flags/metrics", "/flags/stream"]
const BACKEND_PATHS = ["/api", "/health", "/authorize", "/oauth", "/v2/logout", "/env-config.js", ...FLAG_PATHS]

const chromium = requireChromium()

await runOrExplain(async () => {
  const backend = await startBackend({ keyFile: SIGNING_KEY_FILE })
  const proxy = Object.fromEntries(BACKEND_PATHS.map((path) => [path, { target: backend.origin, ws: true }]))
  const web = await createServer({
    configFile: false,
    root: webAppRoot,
    plugins: [...webAppPlugins(), serveGallery()],
    server: { host: "127.0.0.1", port: WEB_PORT, strictPort: true, proxy },
  })
  await web.listen()
  await buildAll()

  const launch = () => launchOrvo(backend, { chromium, port: DESKTOP_PORT })
  let desktop = await launch()
  let following: Promise<void> = Promise.resolve()
  const reload = () => desktop.perform({ do: "reload-pages" })
  const restart = async () => {
    desktop.process.kill("SIGTERM")
    await desktop.exited
    desktop = await launch()
  }

  const follow = async (name: keyof typeof builds, act: () => Promise<void>) => {
    const watcher = (await build(builds[name]("watch"))) as unknown as Watcher
    let isFirst = true
    watcher.on("event", ({ code }) => {
      if (code !== "END") return
      if (isFirst) return void (isFirst = false) // The build that was just made.
      console.log(`The ${name} has changed.`)
      following = following.then(act).catch(console.error)
    })
  }
  await follow("web app", reload)
  await follow("overlay page", reload)
  await follow("main bridge", reload)
  await follow("overlay bridge", reload)
  await follow("main process", restart)

  console.log(`
  Orvo runs, and follows what you write.
    The desktop, live:      ${desktop.address}
    The web app, browser:   http://127.0.0.1:${WEB_PORT}/
    The design system:      http://127.0.0.1:${WEB_PORT}/gallery
  Ctrl+C ends both.
`)
  await new Promise<void>((resolve) => {
    process.on("SIGINT", resolve)
    process.on("SIGTERM", () => {
      desktop.process.kill("SIGTERM")
      resolve()
    })
  })
  await following
  await desktop.exited
  await web.close()
  await backend.stop()
})
