import * as nodeFs from "node:fs"
import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { Effect, Option } from "effect"
import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeRealFileSystem } from "../../platform/file-system.ts"
import { makeDesktopStores } from "./desktop-stores.ts"
import { makeScratchFolder, OWNER_ONLY_MODE } from "./scratch-folder.fixture.ts"
import { applyStartupNativeTheme, makeNativeThemeSourceSetter, readStartupAppearance } from "./startup-appearance.ts"

const setUp = (files: Record<string, string> = {}, fs = makeRealFileSystem()) => {
  const folder = makeScratchFolder()
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  return { ...makeTestRuntime(), ...makeDesktopStores(fs, folder), folder, at: (name: string) => join(folder, name) }
}

test("neither creating nor reading the stores creates a file, and a missing file reads as absent", async () => {
  const { folder, logs, run, sessionEndStore, windowStateStore } = setUp()
  expect([await run(windowStateStore.read), await run(sessionEndStore.read)]).toEqual([Option.none(), Option.none()])
  expect([readdirSync(folder), logs]).toEqual([[], []])
})

test("writes compact JSON, lists for their owner only", async () => {
  const { appearanceStore, at, run, sessionEndStore } = setUp({ plain: "" })
  await run(sessionEndStore.write([{ sessionId: "s1", userId: "u1", retries: 0 }]))
  await run(appearanceStore.write({ theme: "light" }))
  expect(readFileSync(at("session-end-pending.json"), "utf8")).toBe('[{"sessionId":"s1","userId":"u1","retries":0}]')
  expect(statSync(at("session-end-pending.json")).mode & 0o777).toBe(OWNER_ONLY_MODE)
  expect(statSync(at("appearance.json")).mode).toBe(statSync(at("plain")).mode)
})

test("files of an older version get the defaults of what was added since", async () => {
  const notice = { meetingLink: null, recallWindowId: "w", postedAt: 1, lastSeenAt: 2 }
  const { pillPositionStore, recordingNoticeGuardStore, run } = setUp({
    "pill-position.json": '{"x":1,"y":2,"retired":true}',
    "recording-notice-guard.json": JSON.stringify([notice]),
  })
  expect(await run(pillPositionStore.read)).toEqual(
    Option.some({ x: 1, y: 2, width: null, panelExpanded: false, panelHeight: null }),
  )
  expect(await run(recordingNoticeGuardStore.read)).toEqual(
    Option.some([{ ...notice, linkSource: "sdk", calendarEventId: null }]),
  )
})

test.each(['{"x":', '{"x":"left","y":2}'])("the damaged record %s is absent and stays on disk", async (text) => {
  const { at, logs, pillPositionStore, run } = setUp({ "pill-position.json": text })
  expect(await run(pillPositionStore.read)).toEqual(Option.none())
  expect(logs).toMatchObject([{ level: "Warn", message: "Pill position unreadable, discarding" }])
  expect(readFileSync(at("pill-position.json"), "utf8")).toBe(text)
})

test.each([
  ['[{"sessionId":"a"},{},{"sessionId":"b"}]', ["a", "b"], "discarded 1 corrupt entry, kept 2"],
  ['[null,{"sessionId":1}]', [], "discarded 2 corrupt entries, kept 0"],
  ['{"sessionId":"a"}', undefined, "file is not a valid JSON array"],
  ["[{", undefined, "file is not a valid JSON array"],
])("the damaged list %s keeps its good entries", async (text, kept, warning) => {
  const { logs, run, sessionEndStore } = setUp({ "session-end-pending.json": text })
  expect(Option.getOrUndefined(await run(sessionEndStore.read))?.map(({ sessionId }) => sessionId)).toEqual(kept)
  expect(logs.map(({ message }) => message)).toEqual([`session end buffer: corrupt persisted entry: ${warning}`])
})

test("an interrupted write leaves the previous file", async () => {
  const fullDisk = makeRealFileSystem({
    ...nodeFs,
    writeFileSync: (path) => {
      writeFileSync(path, "[{")
      throw new Error("ENOSPC")
    },
  })
  const { run, sessionMarkerStore } = setUp({ "active-session-marker.json": '[{"sessionId":"a"}]' }, fullDisk)
  expect(await run(Effect.flip(sessionMarkerStore.write([])))).toMatchObject({
    _tag: "FileSystemError",
    message: "session marker store: write failed: Failed to write file: Error: ENOSPC",
  })
  expect(await run(sessionMarkerStore.read)).toEqual(Option.some([{ sessionId: "a" }]))
})

test("a failure reaches the caller as its owner's error", async () => {
  const { at, pillPositionStore, run, windowStateStore } = setUp()
  mkdirSync(at("window-state.json"))
  expect(await run(Effect.flip(windowStateStore.read))).toMatchObject({
    _tag: "WindowError",
    message: expect.stringMatching(/^WindowManager: state read failed: Failed to read file: .*EISDIR/),
  })
  const nowhere = { x: Number.NaN, y: 0, width: null, panelExpanded: false, panelHeight: null }
  expect(await run(Effect.flip(pillPositionStore.write(nowhere)))).toMatchObject({
    kind: "storage",
    message: expect.stringMatching(/^Pill position encode failed: /),
  })
})

test.each([
  ['{"theme":"light"}', { theme: "light", choice: "light" }],
  ['{"theme":"light","choice":"system"}', { theme: "light", choice: "system" }],
  ['{"theme":"sepia"}', { theme: "dark", choice: "dark" }],
])("the appearance %s starts the app as %o, and its choice reaches macOS only", async (text, appearance) => {
  const { appearanceStore, run } = setUp({ "appearance.json": text })
  expect(await run(readStartupAppearance(appearanceStore))).toEqual(appearance)
  const [mac, windows] = [{ themeSource: "system" as const }, { themeSource: "system" as const }]
  await run(applyStartupNativeTheme(appearanceStore, makeNativeThemeSourceSetter("darwin", mac)))
  await run(applyStartupNativeTheme(appearanceStore, makeNativeThemeSourceSetter("win32", windows)))
  expect([mac.themeSource, windows.themeSource]).toEqual([appearance.choice, "system"])
})

test("an unreadable appearance starts the app in dark", async () => {
  const { appearanceStore, at, logged, run } = setUp()
  mkdirSync(at("appearance.json"))
  expect(await run(readStartupAppearance(appearanceStore))).toEqual({ theme: "dark", choice: "dark" })
  expect(logged("Appearance read failed; starting in dark")).toHaveLength(1)
})
