// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react"
import { afterEach, expect, test, vi } from "vitest"
import { useDebouncedValue } from "./use-debounced-value.ts"

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test("follows only the last of several quick changes", () => {
  vi.useFakeTimers()
  const { rerender, result } = renderHook((value: string) => useDebouncedValue(value, 300), { initialProps: "" })
  for (const value of ["a", "ab", "abc"]) {
    rerender(value)
    act(() => void vi.advanceTimersByTime(200))
  }
  expect(result.current).toBe("")
  act(() => void vi.advanceTimersByTime(100))
  expect(result.current).toBe("abc")
})
