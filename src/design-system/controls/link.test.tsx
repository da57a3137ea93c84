// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { Button } from "./button.tsx"
import { Link, type LinkProps } from "./link.tsx"

const partsOf = (element: Element) =>
  [...element.children].map((part) => part.getAttribute("data-icon") ?? part.textContent)

const INSIDE = ["Help", "ph:link"]
const OUTSIDE = ["ph:arrow-up-right", "Help"]

test.each<[LinkProps, string | null, string | null, Array<string>]>([
  [{ href: "/home" }, null, null, INSIDE],
  [{ href: "https://[" }, null, null, INSIDE],
  [{ href: "https://example.com" }, "_blank", "noopener noreferrer", OUTSIDE],
  [{ href: "mailto:help@example.com", target: "_self" }, "_self", "noopener noreferrer", OUTSIDE],
  [{ href: "https://example.com", external: false }, null, null, INSIDE],
])("a link with %j opens in %s", (props, target, rel, parts) => {
  render(<Link {...props}>Help</Link>)
  const link = screen.getByRole("link", { name: "Help" })
  expect([link.getAttribute("target"), link.getAttribute("rel"), partsOf(link)]).toEqual([target, rel, parts])
})

test("a child element becomes the link and keeps its own URL", () => {
  render(
    <Link asChild>
      <a href="/home">Help</a>
    </Link>,
  )
  const link = screen.getByRole("link")
  expect([link.getAttribute("href"), link.dataset["slot"], partsOf(link)]).toEqual(["/home", "link", INSIDE])
})

test("a link button underlines each run of text by itself and leaves icons alone", () => {
  render(
    <Button variant="link">
      Open {3} threads
      <svg data-icon="arrow" />
      now
    </Button>,
  )
  expect(partsOf(screen.getByRole("button"))).toEqual(["Open 3 threads", "arrow", "now"])
})
