// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react"
import { afterEach, expect, test } from "vitest"
import { withIcons } from "../../../scripts/bundle-icons.ts"
import { Badge } from "../status/badge.tsx"
import { addIcon } from "./icon-registry.ts"
import { Icon } from "./icon.tsx"

afterEach(cleanup)

test("an icon that a file names is drawn without anybody registering it", () => {
  render(<Badge variant="success">Connected</Badge>)
  expect(screen.getByTestId("badge-status-icon").querySelector("path")).not.toBeNull()
  expect(screen.queryByRole("img")).toBeNull()
})

test("a file gets each icon that it names once, also by an alias, and a misspelt name fails", () => {
  const code = withIcons('["ph:x", \'ph:x\', "ph:activity-duotone", "graph:y", "ph:" + name]', "menu.ts")
  expect(code.match(/(?<=__addIcon\(")[^"]+/g)).toEqual(["ph:x", "ph:activity-duotone"])
  expect(() => withIcons('"ph:trahs"', "menu.ts")).toThrow('menu.ts names the icon "ph:trahs"')
})

test("a registered drawing keeps its proportions and its elements; an unknown one keeps its room", () => {
  addIcon("test:tall", { width: 10, height: 20, body: '<path d="M0 0h10"/>' })
  const { rerender } = render(<Icon icon="test:tall" width={28} aria-label="Logo" />)
  const svg = screen.getByRole("img", { name: "Logo" })
  const path = svg.firstChild
  rerender(<Icon icon="test:tall" width={30} aria-label="Logo" />)
  expect(svg.getAttribute("height")).toBe("60")
  expect(svg.firstChild).toBe(path)

  rerender(<Icon icon="test:unknown" width={30} />)
  expect([svg.innerHTML, svg.getAttribute("height")]).toEqual(["", "30"])
})
