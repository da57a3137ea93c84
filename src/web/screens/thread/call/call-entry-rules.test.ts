import { expect, test } from "vitest"
import type { CaptureControlState } from "#web/meetings/capture/capture-control-rules.ts"
import { callEntryOf, shouldShowCaptureIndicator } from "./call-entry-rules.ts"
import { NO_CALL, type ThreadCall } from "./thread-call.ts"

const callIn = (state: CaptureControlState, stage: Partial<ThreadCall["stage"]>, settled = true) => ({
  capture: { state, settled } as ThreadCall["capture"],
  stage: { ...NO_CALL.stage, settled: true, ...stage },
})

const entryFor = (call: ReturnType<typeof callIn>) =>
  callEntryOf({
    call,
    hasCaptureIndicator: shouldShowCaptureIndicator(call),
    areSessionsRestored: true,
    hasActiveSession: false,
    practice: { practice: false, orvoBroughtOn: false, ended: false },
  }).kind

test.each([
  { state: "neverStarted", stage: {}, inComposer: true, inHeader: "start" },
  { state: "neverStarted", stage: { mode: "do_not_record" }, inComposer: true, inHeader: "none" },
  { state: "transcribing", stage: { stage: "live" }, inComposer: true, inHeader: "none" },
  { state: "neverAdded", stage: { stage: "upcoming" }, inComposer: false, inHeader: "start" },
  { state: "neverAdded", stage: { stage: "live" }, inComposer: true, inHeader: "none" },
  { state: "neverAdded", stage: { stage: "live", mode: "do_not_record" }, inComposer: false, inHeader: "none" },
  { state: "notOnCall", stage: { stage: "ended" }, inComposer: false, inHeader: "start" },
] as const)("a capture that is $state, at $stage", ({ inComposer, inHeader, stage, state }) => {
  const call = callIn(state, stage)
  expect([shouldShowCaptureIndicator(call), entryFor(call)]).toEqual([inComposer, inHeader])
})

test.each([
  ["neverAdded", { stage: "upcoming" }, "unknown"],
  ["neverAdded", { stage: "live" }, "none"],
  ["neverStarted", { stage: "live" }, "unknown"],
  ["neverStarted", { mode: "do_not_record" }, "none"],
] as const)("while the call loads and seems %s, the button of %j is %s", (state, stage, kind) => {
  expect(entryFor(callIn(state, stage, false))).toBe(kind)
})
