// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { useCopyWithRevert } from "./use-copy-with-revert.ts"

test('"Copied" shows for two seconds after the last copy that succeeded', () => {
  vi.useFakeTimers()
  onTestFinished(() => {
    cleanup()
    vi.useRealTimers()
  })
  const onCopied = vi.fn<() => void>()
  const answers = [false, true, true]
  const copyFn = (_: string, onSuccess: () => void) => void (answers.shift() && onSuccess())
  const { result } = renderHook(() => useCopyWithRevert("text", { copyFn, onCopied }))
  const shownAfter = (ms: number) => {
    act(() => void vi.advanceTimersByTime(ms))
    return result.current.isCopied
  }

  act(result.current.copy)
  expect(shownAfter(0)).toBe(false)
  act(result.current.copy)
  expect(shownAfter(1500)).toBe(true)
  act(result.current.copy)
  expect([shownAfter(1999), shownAfter(1), onCopied.mock.calls.length]).toEqual([true, false, 2])
})
