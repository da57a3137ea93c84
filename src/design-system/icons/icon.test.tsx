// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { withIcons } from "../../../scripts/bundle-icons.ts"
import { Badge } from "../status/badge.tsx"
import { BRAND_ICONS } from "./brand-icons.ts"
import { addIcon, findIcon } from "./icon-registry.ts"
import { Icon } from "./icon.tsx"

test("an icon that a file names is drawn without a call to register it", () => {
  render(<Badge variant="success">Connected</Badge>)
  expect(screen.getByTestId("badge-status-icon").querySelector("path")).not.toBeNull()
  expect(screen.queryByRole("img")).toBeNull()
})

test("a file gets each icon that it names once, also by an alias, and a misspelt name fails", () => {
  const code = withIcons('["ph:x", \'ph:x\', "ph:activity-duotone", "graph:y", "ph:" + name]', "menu.ts")
  expect(code.match(/(?<=__addIcon\(")[^"]+/g)).toEqual(["ph:x", "ph:activity-duotone"])
  expect(() => withIcons('"ph:trahs"', "menu.ts")).toThrow('menu.ts names the icon "ph:trahs"')
})

test("a registered drawing keeps its proportions and its elements; an unknown one is empty but keeps its size", () => {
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

test("every brand icon has a drawing, a file gets only the logos that it names, and an unknown brand fails", () => {
  expect(Object.keys(BRAND_ICONS).filter((name) => !findIcon(name)?.body)).toEqual([])
  const code = withIcons('["orvo-meeting:zoom-logo", "logos:google-meet"]', "glyphs.ts")
  expect(code.match(/(?<=__addIcon\().+?(?=,"body")/g)).toEqual([
    '"orvo-meeting:zoom-logo", {"width":256,"height":256',
    '"logos:google-meet", {"width":256,"height":201',
  ])
  expect(() => withIcons('"orvo-meeting:webex-logo"', "glyphs.ts")).toThrow("orvo-meeting:webex-logo")
})

test("two copies of a logo each use their own gradient", () => {
  const logo = <Icon icon="orvo-meeting:zoom-logo" aria-label="Zoom" />
  render(
    <>
      {logo}
      {logo}
    </>,
  )
  const ids = screen.getAllByRole("img").map((svg) => {
    const { id } = svg.querySelector("[id]")!
    expect(svg.innerHTML).toContain(`url(#${id})`)
    return id
  })
  expect(new Set(ids).size).toBe(2)
})
