import { afterEach, expect, test, vi } from "vitest"
import { makeTestBridge } from "./bridge.fixture.ts"
import { type Bridge, makeBridge } from "./bridge.ts"
import { aPill, aToast } from "./payloads.fixture.ts"

afterEach(() => void vi.restoreAllMocks())

const listenTo = (bridge: Bridge) => {
  const heard: Array<readonly [string, unknown]> = []
  const note = (kind: string) => (payload?: unknown) => void heard.push([kind, payload])
  const unsubscribe = bridge.subscribe({
    onShow: note("show"),
    onPillShow: note("pill"),
    onPillLevel: note("level"),
    onPillSpeaker: note("speaker"),
    onDismiss: note("dismiss"),
  })
  return { heard, kinds: () => heard.map(([kind]) => kind), unsubscribe }
}

const PUSHES = {
  show: ["overlay:show", aToast("info_only")],
  pill: ["overlay:pill:show", aPill()],
  level: ["overlay:pill:level", { level: 0.5 }],
  speaker: ["overlay:pill:speaker", { speaker: null }],
  dismiss: ["overlay:dismiss", {}],
} as const

test.each([
  [
    ["speaker", "level", "pill", "show"],
    ["show", "pill", "speaker"],
    ["show", "pill", "speaker"],
  ],
  [["show", "pill", "speaker", "dismiss", "level"], ["dismiss"], []],
  [["dismiss", "show"], ["show"], ["show"]],
  [["dismiss", "pill"], ["pill"], ["pill"]],
  [["dismiss", "speaker"], ["speaker"], ["speaker"]],
] as const)("after %j a late subscriber gets %j, and the next one %j", (pushes, first, second) => {
  const { bridge, push } = makeTestBridge()
  for (const kind of pushes) push(PUSHES[kind][0], PUSHES[kind][1])
  expect([listenTo(bridge).kinds(), listenTo(bridge).kinds()]).toEqual([first, second])
})

test("subscribers get each push without its unknown fields until they leave; a dismissal that was received is not repeated", () => {
  const { bridge, push } = makeTestBridge()
  const { heard, unsubscribe } = listenTo(bridge)
  push("overlay:pill:level", { level: 1, extra: true })
  push("overlay:dismiss")
  unsubscribe()
  push("overlay:pill:level", { level: 0 })
  expect(heard).toEqual([
    ["level", { level: 1 }],
    ["dismiss", undefined],
  ])
  expect(listenTo(bridge).heard).toEqual([])
})

test.each([
  ["overlay:show", aToast("call_card"), "<root>: Refinement"],
  ["overlay:pill:show", { meetingTitle: null }, "recording: Missing"],
  ["overlay:pill:level", { level: 1.5 }, "level: Refinement"],
  ["overlay:pill:speaker", { speaker: "x".repeat(201) }, "speaker: Refinement"],
])("a malformed push on %s is logged with its first issue and changes nothing", (channel, payload, issues) => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  const { bridge, push } = makeTestBridge()
  push("overlay:dismiss")
  push(channel, payload)
  expect(warn.mock.calls).toEqual([["Dropped malformed overlay payload", { channel, issues }]])
  expect(listenTo(bridge).kinds()).toEqual(["dismiss"])
})

const refusal = new Error("refused")
test.each([
  ["rejected", () => Promise.reject(refusal)],
  [
    "refused at once",
    (): never => {
      throw refusal
    },
  ],
])("a send that is %s is logged and not tried again", async (_how, answer) => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {})
  const { bridge, sent } = makeTestBridge(answer)
  bridge.dispatch({ action: "stop", variant: null })
  bridge.dragBy({ dx: 1, dy: 2 })
  bridge.resizeBy({ dx: 1 })
  bridge.setInputTransparency({ ignore: true })
  await new Promise((resolve) => setImmediate(resolve))
  expect(warn.mock.calls).toEqual(
    ["dispatch", "drag", "resize", "input transparency"].map((what) => [`Overlay ${what} failed`, refusal]),
  )
  expect(sent).toHaveLength(4)
})

test("outside an overlay window the bridge does nothing", () => {
  const bridge = makeBridge({})
  bridge.dispatch({ action: "stop", variant: null })
  expect(listenTo(bridge).heard).toEqual([])
})
