// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { renderPageHook } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import type { CaptureIndicatorModel } from "#web/companion/indicator/use-capture-indicator.ts"
import { SILENT_CALL_MS, useSilentCallGuidance } from "./silent-call-guidance.ts"

type State = CaptureIndicatorModel["state"]

const inCall = async () => {
  const [advance, onStop] = [stopClock(), vi.fn<() => void>()]
  const propsOf = (state: State, sessionId = "call") => ({
    capture: { mode: "participant", state, onStop } as unknown as CaptureIndicatorModel,
    sessionId,
  })
  const hook = await renderPageHook((call: ReturnType<typeof propsOf>) => useSilentCallGuidance("thread", call), {
    props: propsOf("onCallNotRecording"),
  })
  return {
    onStop,
    advance,
    guidance: () => hook.result.current,
    show: (state: State, sessionId?: string) => act(async () => hook.rerender(propsOf(state, sessionId))),
  }
}

test("a bot that has heard nothing for a minute is offered to be removed, which the guidance then calls done", async () => {
  const { advance, guidance, onStop } = await inCall()
  await advance(SILENT_CALL_MS - 1)
  expect(guidance()).toBeNull()
  await advance(1)
  expect(guidance()).toMatchObject({ variant: "notRecording", status: "active" })
  act(() => guidance()!.onPrimaryAction())
  expect([guidance()?.status, onStop.mock.calls.length]).toEqual(["actioned", 1])
})

test.each([
  { answer: "nothing", state: "onCall", status: "actioned" },
  { answer: "nothing", state: "notOnCall", status: undefined },
  { answer: "Not now", state: "onCall", status: undefined },
] as const)("after $answer, the state $state leaves the guidance $status", async ({ answer, state, status }) => {
  const { advance, guidance, show } = await inCall()
  await advance(SILENT_CALL_MS)
  if (answer === "Not now") act(() => guidance()!.onNotNow())
  await show(state)
  expect(guidance()?.status).toBe(status)
})

test("the minute of silence is counted anew for the next call", async () => {
  const { advance, guidance, show } = await inCall()
  await advance(SILENT_CALL_MS)
  await show("onCallNotRecording", "next call")
  expect(guidance()).toBeNull()
  await advance(SILENT_CALL_MS)
  expect(guidance()?.status).toBe("active")
})
