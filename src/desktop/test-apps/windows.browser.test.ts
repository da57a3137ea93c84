import { createServer, type Server, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { OrvoDesktop } from "#contract/bridge/desktop-bridge.ts"
import type { OrvoOverlay } from "#contract/bridge/overlay-bridge.ts"
import { APP_ORIGIN, LOCAL_HOST_SUFFIX } from "#local/backend/hosts.ts"
import { driveDesktop } from "#local/desktop-shell/driver.ts"
import type { LaunchedDesktop } from "#local/desktop-shell/launch.ts"
import type { OverlayWindowHandle } from "../platform/overlay-window.ts"
import { buildTestApp, type TestApp } from "./test-app.fixture.ts"

// The globals of the pages' scripts.
declare const orvoDesktop: OrvoDesktop
declare const orvoOverlay: OrvoOverlay

const PANEL_BOUNDS = { x: 0, y: 50, width: 300, height: 150 }

let app: TestApp
let backend: Server
let openStreams = 0
const heldScripts: Array<ServerResponse> = []
let desktop: LaunchedDesktop
let pageAt: (address: string) => Promise<Page>
let main: Page
let overlay: Page

beforeAll(async () => {
  backend = createServer((request, response) => {
    if (request.url === "/held.js") return void heldScripts.push(response)
    openStreams++
    response.on("close", () => openStreams--).write("first piece")
  }).listen(0, "127.0.0.1")
  app = await buildTestApp("windowed-app.fixture", {
    "dist/index.html": "<!doctype html><script>document.title = 'own script ran'</script>",
    "dist/held.html": `<!doctype html><script src="${APP_ORIGIN}/held.js"></script>`,
    "overlay/index.html": '<!doctype html><script src="overlay.js"></script><script>document.title = "inline"</script>',
    "overlay/overlay.js":
      "document.title = 'own script ran'; orvoOverlay.on('overlay:show', (title) => (document.title = title))",
  })
  const httpOrigin = `http://127.0.0.1:${(backend.address() as AddressInfo).port}`
  const hosts = { suffix: LOCAL_HOST_SUFFIX, httpOrigin, tlsAddress: "127.0.0.1:9", certificate: "" }
  desktop = await app.launch({ testDriver: true, hosts, platform: "win32" })
  pageAt = (await driveDesktop(desktop)).pageAt
  main = await pageAt("orvo://desktop/")
  overlay = await pageAt("orvo://overlay/")
  await main.waitForLoadState()
})
afterAll(async () => {
  await app.remove()
  backend.closeAllConnections()
  backend.close()
})

const onOverlay = (...call: [keyof OverlayWindowHandle, ...Array<unknown>]) =>
  main.evaluate((payload) => orvoDesktop.invoke("capture:start", payload), call as Array<unknown>)
const noted = () => main.evaluate(() => orvoDesktop.invoke("capture:state-get", {}))
const overlayWindow = async () => (await desktop.describe()).windows.find(({ framed }) => !framed)

test("each page gets its own bridge, runs its own scripts and no others", async () => {
  await main.evaluate(() =>
    document.head.append(Object.assign(document.createElement("script"), { text: "document.title = 1" })),
  )
  expect(await main.evaluate(() => [document.title, orvoDesktop.isPackaged, typeof orvoOverlay])).toEqual([
    "own script ran",
    false,
    "undefined",
  ])
  expect(
    await overlay.evaluate(async () => [
      document.title,
      await orvoOverlay.invoke("overlay:action", {}),
      typeof orvoDesktop,
    ]),
  ).toEqual(["own script ran", true, "undefined"])
})

test("the web app reads its own files and its backend's streams; an overlay reads nothing", async () => {
  const statusOf = (page: Page, url: string) =>
    page.evaluate(
      (address) =>
        fetch(address).then(
          ({ status }) => status,
          () => "failed",
        ),
      url,
    )
  const urls = ["/threads/1", "/..%2Fpackage.json", "/missing.js", "https://other.orvo.test/"]
  expect(await Promise.all(urls.map((url) => statusOf(main, url)))).toEqual([200, 403, "failed", "failed"])
  expect(await statusOf(overlay, "/overlay.js")).toBe("failed")

  const piece = await main.evaluate(async (url) => {
    const reader = (await fetch(url)).body!.getReader()
    const { value } = await reader.read()
    await reader.cancel()
    return new TextDecoder().decode(value)
  }, APP_ORIGIN)
  expect(piece).toBe("first piece")
  await expect.poll(() => openStreams).toBe(0)
})

test("a permission check gets the answer that a request would get", async () => {
  const statesIn = (page: Page) =>
    page.evaluate(() =>
      Promise.all(
        (["microphone", "notifications"] as const).map(
          async (name) => (await navigator.permissions.query({ name })).state,
        ),
      ),
    )
  expect([await statesIn(main), await statesIn(overlay)]).toEqual([
    ["granted", "denied"],
    ["denied", "denied"],
  ])
})

test("a link out of the main window goes to the link policy, and the page stays", async () => {
  await main.evaluate(() => {
    window.open("https://a.example/")
    location.href = "https://b.example/"
  })
  await expect.poll(noted).toEqual(["window-open https://a.example/", "will-navigate https://b.example/"])
})

test("an overlay shows without taking the focus, receives pushes and knows the time of the last mouse press", async () => {
  expect(await overlayWindow()).toMatchObject({
    visible: false,
    alwaysOnTop: true,
    clickThrough: true,
    contentProtected: true,
  })
  await onOverlay("send", "overlay:show", "pushed")
  await onOverlay("showInactive")
  await onOverlay("setIgnoreMouseEvents", false)
  expect(await overlayWindow()).toMatchObject({ visible: true, focused: false, clickThrough: false })
  await expect.poll(() => overlay.title()).toBe("pushed")

  expect(await onOverlay("msSinceLastPointerDown")).toBeNull()
  const at = { do: "pointer", x: 910, y: 105, button: "left", clickCount: 1 } as const
  await desktop.perform({ ...at, type: "mousePressed" }, { ...at, type: "mouseReleased" })
  await expect.poll(() => onOverlay("msSinceLastPointerDown")).toBeTypeOf("number")
})

test("an overlay stays open when the user closes its window, and shows the same again after a reload", async () => {
  await overlay.evaluate(() => void (document.title = "before the reload"))
  await desktop.perform({ do: "close-window", window: (await overlayWindow())!.id }, { do: "reload-pages" })
  await expect.poll(() => overlay.title()).toBe("pushed")
  await main.waitForFunction(() => document.title === "own script ran")
})

test("a crashed overlay comes back and shows what it missed", async () => {
  await desktop.perform({ do: "crash-page", window: (await overlayWindow())!.id })
  await expect.poll(noted).toContainEqual(expect.stringContaining("overlay process gone"))
  await onOverlay("send", "overlay:show", "after the crash")
  await expect.poll(async () => (await overlayWindow())?.title).toBe("after the crash")
})

test("an overlay that becomes focusable stays out of the taskbar", async () => {
  await onOverlay("setFocusable", true)
  expect(await overlayWindow()).toMatchObject({ visible: true, inTaskbar: false })
})

test("an overlay holds at most one call panel, and none if the panel's page can't load", async () => {
  await expect(onOverlay("attachPanelView", "orvo://desktop/missing.js", PANEL_BOUNDS)).rejects.toThrow(
    "Failed to attach floating panel view: ",
  )
  expect(await onOverlay("panelPageId")).toBeNull()

  await onOverlay("attachPanelView", "orvo://desktop/panel/t1", PANEL_BOUNDS)
  await onOverlay("attachPanelView", "orvo://desktop/panel/t2", PANEL_BOUNDS)
  expect((await overlayWindow())?.surfaces.slice(1)).toMatchObject([{ bounds: { x: 900, y: 150 }, transparent: true }])
  const panel = await pageAt("orvo://desktop/panel/t1")
  expect(
    await panel.evaluate(async () => [orvoDesktop.isPackaged, await orvoDesktop.invoke("panel:ready", {})]),
  ).toEqual([true, true])
  await panel.evaluate(() => void orvoDesktop.on("panel:command", (text) => console.error(text)))
  await onOverlay("sendToPanelView", "panel:command", "broken")
  await expect.poll(noted).toContainEqual(expect.stringContaining("ERROR [renderer:panel] broken"))

  await onOverlay("detachPanelView")
  await expect.poll(() => panel.isClosed()).toBe(true)
})

test("destroying an overlay closes its panel, and later operations do nothing", async () => {
  await onOverlay("attachPanelView", "orvo://desktop/panel/t3", PANEL_BOUNDS)
  const panel = await pageAt("orvo://desktop/panel/t3")
  for (const operation of ["destroy", "destroy", "showInactive"] as const) await onOverlay(operation)
  await expect.poll(() => [panel.isClosed(), overlay.isClosed()]).toEqual([true, true])
  expect([await onOverlay("isVisible"), await onOverlay("isPanelViewAttached")]).toEqual([false, false])
})

test("a reload doesn't fail the main window's load", async () => {
  const sender = { url: "orvo://desktop/", pageId: 1 }
  const loading = desktop.invokeAs(sender, "window:navigate", "orvo://desktop/held.html").then(() => "loaded", String)
  await expect.poll(() => heldScripts.length).toBe(1)
  await desktop.perform({ do: "reload-pages" })
  await expect.poll(() => heldScripts.length).toBe(2)
  expect(await Promise.race([loading, "still loading"])).toBe("still loading")
  for (const response of heldScripts) response.end()
  expect(await loading).toBe("loaded")
})
