// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { useEnabledSwitchWrite } from "./use-enabled-switch-write.ts"

/** A switch that is off, whose write to turn it on has been accepted while a read was in flight. */
const acceptedDuringRead = () => {
  const refresh = vi.fn<() => void>()
  const hook = renderHook((read) => useEnabledSwitchWrite({ ...read, refresh, refused: () => {} }), {
    initialProps: { enabled: false, isRefreshing: true },
  })
  act(() => hook.result.current.start(true))
  act(() => hook.result.current.answered(true, { ok: true }))
  const show = (enabled: boolean, isRefreshing: boolean) => {
    hook.rerender({ enabled, isRefreshing })
    return { pending: hook.result.current.pending, reads: refresh.mock.calls.length }
  }
  return { show }
}

test("a read that shows the target ends the write", () =>
  expect(acceptedDuringRead().show(true, false)).toEqual({ pending: false, reads: 0 }))

test("a read that was already in flight can't undo the write: a new one decides", () => {
  const { show } = acceptedDuringRead()
  expect([show(false, true), show(false, false), show(false, true), show(false, false)]).toEqual([
    { pending: true, reads: 0 },
    { pending: true, reads: 1 },
    { pending: true, reads: 1 },
    { pending: false, reads: 1 },
  ])
})
