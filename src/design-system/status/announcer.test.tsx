// @vitest-environment happy-dom
import { act, render } from "@testing-library/react"
import { expect, test } from "vitest"
import { stopClock } from "#testing/time.ts"
import { Announcer } from "./announcer.tsx"

test("what joins the first list is read out once, as soon as it has a text", async () => {
  const pass = stopClock()
  const list = (ids: string | null, isNamed = true) => (
    <Announcer
      items={ids === null ? null : [...ids].map((id) => ({ id }))}
      textOf={({ id }) => (isNamed ? id : id.replace("d", " "))}
    />
  )
  const { container, rerender } = render(list(null))
  const spoken = () => [...container.querySelectorAll("p")].map(({ textContent }) => textContent)
  rerender(list("ab"))
  expect(spoken()).toEqual([])
  rerender(list("abcd", false))
  expect(spoken()).toEqual(["c"])
  rerender(list("bcd"))
  rerender(list("abcd"))
  expect(spoken()).toEqual(["c", "d"])
  await act(() => pass(2000))
  expect(spoken()).toEqual([])
})
