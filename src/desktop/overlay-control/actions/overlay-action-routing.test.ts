import { Effect } from "effect"
import { expect, it } from "vitest"
import { CaptureError } from "#contract/capture/capture-errors.ts"
import type { PillAction, RoutedOverlayAction } from "#contract/overlay/overlay.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { type OverlayActionEffects, routeOverlayAction } from "./overlay-action-routing.ts"

type ToastClick = Extract<RoutedOverlayAction, { kind: "toast" }>

const pill = (action: PillAction): RoutedOverlayAction => ({ kind: "pill", action })
const toast = (action: ToastClick["action"], variant: ToastClick["variant"], more = {}): RoutedOverlayAction => ({
  kind: "toast",
  action,
  variant,
  ...more,
})

const setUp = (more: Partial<OverlayActionEffects> = {}) => {
  const time = makeTestRuntime(0)
  const done: Array<string> = []
  const note =
    (name: string) =>
    (...args: Array<unknown>) =>
      void done.push([name, ...args.map(String), ...(time.now() > 0 ? [`at ${time.now()}`] : [])].join(" "))
  const effects: OverlayActionEffects = {
    ...time,
    stopActiveRecording: Effect.sync(note("stop")),
    pauseActiveRecording: Effect.sync(note("pause")),
    resumeActiveRecording: Effect.sync(note("resume")),
    focusActiveCallPanel: note("focus"),
    dismissToast: note("dismiss"),
    closeCallCardByUser: note("close card"),
    restartApp: note("restart"),
    dispatchPrompt: note("ask"),
    copyResponseBody: note("copy"),
    openResponseThread: note("open thread"),
    runCallCardAction: note("card"),
    setPillActionPending: note("pending"),
    notifyPillActionFailed: note("failed"),
    onCallActionsEnabled: () => true,
    togglePanel: note("toggle"),
    openPanelTranscript: note("transcript"),
    ...more,
  }
  return { ...time, done, route: (click: RoutedOverlayAction) => routeOverlayAction(click, effects) }
}

it.each([
  [toast("primary", "info_only"), []],
  [toast("primary", "still_recording"), ["stop", "dismiss"]],
  [toast("primary", "stop_failed"), ["restart"]],
  [toast("primary", "call_card", { actionId: "join_call", calendarEventId: null }), ["card join_call null"]],
  [toast("primary", "call_card", { actionId: "join_call" }), []],
  [toast("primary", "prompt_response"), ["open thread", "dismiss"]],
  [toast("dismiss", "call_card"), ["close card"]],
  [toast("dismiss", "stop_failed"), ["dismiss"]],
  [toast("copy", "prompt_response"), ["copy"]],
  [toast("copy", "info_only"), []],
  [pill("stop"), ["stop"]],
  [pill("expand"), ["focus"]],
  [pill("coaching"), ["ask coaching"]],
  [pill("pause"), ["pending pause", "pause", "pending null"]],
  [pill("resume"), ["pending resume", "resume", "pending null"]],
  [pill("add"), []],
  [pill("toggle_panel"), ["toggle"]],
  [pill("open_transcript"), ["transcript"]],
])("routes %j to %j", async (click, expected) => {
  const { advance, done, route } = setUp()
  route(click)
  await advance(10_000)
  expect(done).toEqual(expected)
})

it("only logs panel actions while their flag is off, and failed stops", () => {
  const { done, logs, route } = setUp({ onCallActionsEnabled: () => false, stopActiveRecording: Effect.fail("stuck") })
  for (const action of ["toggle_panel", "open_transcript", "stop"] as const) route(pill(action))
  expect(done).toEqual([])
  expect(logs.map(({ message }) => message)).toEqual([
    "panel action ignored: on_call_actions_enabled is off",
    "panel action ignored: on_call_actions_enabled is off",
    "overlay pill stop failed",
  ])
})

it.each([
  ["pause", "transition_in_flight", 2000, ["pending null at 2000", "failed pause at 2000"]],
  ["pause", "already_paused", 2000, ["pending null at 2000"]],
  ["resume", "already_paused", 2000, ["pending null at 2000", "failed resume at 2000"]],
  ["resume", "transition_in_flight", 6000, ["pending null at 5000"]],
] as const)("a %s that is refused as %s after %d ms has the effects %j", async (action, reason, ms, expected) => {
  const refusal = Effect.delay(Effect.fail(new CaptureError({ message: "refused", reason })), ms)
  const { advance, done, logged, route } = setUp({ pauseActiveRecording: refusal, resumeActiveRecording: refusal })
  route(pill(action))
  await advance(10_000)
  expect(done).toEqual([`pending ${action}`, ...expected])
  expect(logged("overlay pill action failed")).toHaveLength(1)
})
