import { expect, it } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makePromptHotkeys } from "./prompt-hotkeys.ts"

const WHAT_NEXT = "CommandOrControl+Shift+R"
const WHAT_TO_SAY = "CommandOrControl+Shift+S"

const setUp = (takenByAnotherProgram?: string) => {
  const time = makeTestRuntime()
  const keys = new Map<string, () => void>()
  const world = {
    target: { threadId: "t" } as { threadId: string } | null,
    panelIsShown: false,
    mainWindowIsShown: true,
  }
  const told: Array<unknown> = []
  const hotkeys = makePromptHotkeys({
    ...time,
    globalShortcuts: {
      register: (accelerator, onPress) => accelerator !== takenByAnotherProgram && !!keys.set(accelerator, onPress),
      unregister: (accelerator) => void keys.delete(accelerator),
    },
    resolveActiveTarget: () => world.target,
    panelIsShown: () => world.panelIsShown,
    sendToPanel: (payload) => told.push({ to: "panel", ...payload }),
    mainWindowIsShown: () => world.mainWindowIsShown,
    sendToMainWindow: (payload) => told.push({ to: "main", ...payload }),
    answerInToast: () => told.push("answered in a toast"),
    onRegisteredChanged: (registered) => told.push(registered),
  })
  hotkeys.notifyFlagChanged(true)
  return { ...time, hotkeys, keys, world, told }
}

it("registers the keys only while the flag is on and a capture runs, and releases them at the quit", async () => {
  const { hotkeys, keys, run, told } = setUp()
  expect(keys.size).toBe(0)
  hotkeys.notifyCaptureActiveChanged(true)
  expect([...keys.keys()]).toEqual([WHAT_NEXT, WHAT_TO_SAY])
  hotkeys.notifyFlagChanged(false)
  expect(keys.size).toBe(0)
  hotkeys.notifyFlagChanged(true)
  await run(hotkeys.hook.shutdown)
  expect([keys.size, told]).toEqual([0, [true, false, true]])
})

it("delivers a press to the view that shows the call, or has it answered in a toast", () => {
  const { hotkeys, keys, told, world } = setUp()
  hotkeys.notifyCaptureActiveChanged(true)
  keys.get(WHAT_NEXT)!()
  world.panelIsShown = true
  keys.get(WHAT_TO_SAY)!()
  Object.assign(world, { panelIsShown: false, mainWindowIsShown: false })
  keys.get(WHAT_NEXT)!()
  world.target = null
  keys.get(WHAT_NEXT)!()
  expect(told.slice(1)).toEqual([
    { to: "main", promptKey: "what-next", threadId: "t" },
    { to: "panel", promptKey: "tell-me-what-to-say", threadId: "t" },
    "answered in a toast",
  ])
})

it("leaves the keys to the page when the OS refuses one, and still releases the other", () => {
  const { hotkeys, keys, logged, told } = setUp(WHAT_TO_SAY)
  hotkeys.notifyCaptureActiveChanged(true)
  expect(hotkeys.isRegistered()).toBe(false)
  expect(logged("desktop.hotkey.register_failed")).toMatchObject([{ annotations: { accelerator: WHAT_TO_SAY } }])
  hotkeys.notifyCaptureActiveChanged(false)
  expect([keys.size, told]).toEqual([0, []])
})
