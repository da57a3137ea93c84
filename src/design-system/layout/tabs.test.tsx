// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { TabList, TabPanel } from "./tabs.tsx"

const ITEMS = ["a", "b", "c"].map((value) => ({ value, label: value }))

test.each([
  ["a", { key: "ArrowRight" }, "b"],
  ["c", { key: "ArrowRight" }, "a"],
  ["b", { key: "Home" }, "a"],
  ["a", { key: "End" }, "c"],
  ["none of them", { key: "ArrowLeft" }, "c"],
  ["a", { key: "ArrowRight", altKey: true }, undefined],
  ["a", { key: "ArrowDown" }, undefined],
])("with %s selected, %j on the only tab stop leads to %s", (value, key, next) => {
  let chosen: string | undefined
  render(<TabList label="Views" idBase="views" items={ITEMS} value={value} onValueChange={(tab) => (chosen = tab)} />)
  const stops = screen.getAllByRole("tab").filter((tab) => tab.tabIndex === 0)
  expect(stops).toHaveLength(1)
  const hasPassed = fireEvent.keyDown(stops[0]!, key)
  expect([chosen, hasPassed]).toEqual([next, next === undefined])
  expect(document.activeElement?.id).toBe(next ? `views-tab-${next}` : "")
})

test("the arrow keys pass over a disabled tab", () => {
  let chosen: string | undefined
  const items = ITEMS.map((item) => ({ ...item, disabled: item.value === "b" }))
  render(<TabList label="Views" idBase="views" items={items} value="a" onValueChange={(tab) => (chosen = tab)} />)
  fireEvent.keyDown(screen.getByRole("tab", { name: "a" }), { key: "ArrowRight" })
  expect(chosen).toBe("c")
})

test("the selected tab and its panel refer to each other", () => {
  render(
    <>
      <TabList label="Views" idBase="views" items={ITEMS} value="b" onValueChange={() => {}} />
      <TabPanel idBase="views" value="b" />
    </>,
  )
  const panel = screen.getByRole("tabpanel", { name: "b" })
  expect(screen.getAllByRole("tab").map((tab) => tab.getAttribute("aria-controls"))).toEqual([null, panel.id, null])
})
