import { expect, test } from "vitest"
import { isMainWindowFrame, isMainWindowOnlyFrame, isMainWindowSender, RENDERER_URL } from "./renderer-frames.ts"

const top = (url: string) => ({ url, parent: null })

test.each([
  ["the main window", top("orvo://desktop/home"), { app: true, mainWindow: true }],
  ["the call panel", top("orvo://desktop/panel/thread-1"), { app: true, mainWindow: false }],
  ["the panel's bare path", top("orvo://desktop/panel"), { app: true, mainWindow: false }],
  ["a path that only begins alike", top("orvo://desktop/panels"), { app: true, mainWindow: true }],
  ["a frame inside the main window", { url: "orvo://desktop/", parent: {} }, { app: false, mainWindow: false }],
  ["the overlay page", top("orvo://overlay/"), { app: false, mainWindow: false }],
  ["a page of the web", top("https://desktop/"), { app: false, mainWindow: false }],
  ["an invalid URL", top("desktop"), { app: false, mainWindow: false }],
  ["a page that has gone", null, { app: false, mainWindow: false }],
])("who may send: %s", (_name, frame, expected) => {
  expect({
    app: isMainWindowFrame(frame, RENDERER_URL),
    mainWindow: isMainWindowOnlyFrame(frame, RENDERER_URL),
  }).toEqual(expected)
})

test("the main window is also identified by its page id", () => {
  const isMainWindowPage = (pageId: number) => pageId === 7
  const senderFrame = top(RENDERER_URL)
  expect(
    [7, 8, null].map((senderPageId) => isMainWindowSender({ senderFrame, senderPageId }, isMainWindowPage)),
  ).toEqual([true, false, false])
})
