import { Effect } from "effect"
import { expect, test } from "vitest"
import type { MainWindowHandle } from "../platform/main-window.ts"
import { makeWindowManager } from "./window-manager.ts"

const workArea = { x: 0, y: 25, width: 1920, height: 1055 }

const setUp = () => {
  const steps: Array<string> = []
  let isQuitting = false
  let finishLoading: () => void = () => {}
  let requestClose: () => boolean = () => false
  let closed: () => void = () => {}
  const manager = makeWindowManager({
    displays: { getAllDisplays: () => [], getPrimaryDisplay: () => ({ bounds: workArea, workArea }) },
    factory: {
      create: ({ height, width, x, y }) =>
        Effect.sync((): MainWindowHandle => {
          steps.push(`create ${width}x${height} at ${x},${y}`)
          let isGone = false
          return {
            pageId: 1,
            loadURL: () => Effect.promise(() => new Promise((resolve) => (finishLoading = resolve))),
            focus: () => steps.push("focus"),
            hide: () => steps.push("hide"),
            isDestroyed: () => isGone,
            send: (channel, payload) => steps.push(`${channel} ${JSON.stringify(payload)}`),
            onClose: (listener) => {
              requestClose = () => {
                let isKept = false
                listener({ preventDefault: () => (isKept = true) })
                isGone = !isKept
                if (isGone) closed()
                return isKept
              }
            },
            onClosed: (listener) => (closed = listener),
          }
        }),
    },
    backgroundColor: "#1c1c1c",
    rendererUrl: "orvo://desktop/",
    isQuitting: () => isQuitting,
    activateApp: () => steps.push("activate"),
    runFork: Effect.runFork,
  })
  const nextTurn = () => new Promise((resolve) => setImmediate(resolve))
  return {
    manager,
    steps,
    load: async () => {
      finishLoading()
      await nextTurn()
    },
    closeWindow: () => requestClose(),
    beginQuit: () => (isQuitting = true),
  }
}

test("opens centred, and shows the last page that was asked for while it loaded", async () => {
  const { load, manager, steps } = setUp()
  Effect.runFork(manager.createMainWindow)
  manager.reveal("/threads")
  manager.reveal("/settings")
  await load()
  expect(steps).toEqual(["create 1280x800 at 320,153", "focus", 'deep-link:navigate {"path":"/settings"}', "activate"])
})

test("closing hides the window until the app quits; after a real close it is made again", async () => {
  const { beginQuit, closeWindow, load, manager, steps } = setUp()
  Effect.runFork(manager.createMainWindow)
  await load()
  expect(closeWindow()).toBe(true)
  beginQuit()
  expect(closeWindow()).toBe(false)
  expect(manager.isMainWindowPage(1)).toBe(false)

  steps.length = 0
  manager.reveal()
  await load()
  expect(steps).toEqual(["create 1280x800 at 320,153", "focus", "activate"])
})
