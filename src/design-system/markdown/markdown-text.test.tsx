// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from "@testing-library/react"
import type { PropsWithChildren } from "react"
import { expect, onTestFinished, test, vi } from "vitest"
import { MarkdownText } from "./markdown-text.tsx"

const PIXEL = "data:image/png;base64,iVBORw0KGgo="

const draw = (text: string, media = true) => render(<MarkdownText text={text} media={media} />).container
const tagsIn = (container: Element) => [...container.querySelectorAll(".markdown *")].map(({ localName }) => localName)

/** Stops the clock. It then moves only by `cost` milliseconds whenever the returned component renders. */
const slowSibling = (cost: number) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  const clock = vi.spyOn(performance, "now").mockReturnValue(0)
  onTestFinished(() => {
    clock.mockRestore()
    vi.useRealTimers()
  })
  return () => void clock.mockReturnValue(performance.now() + cost)
}

test("renders tables, task lists, strikethrough and bare URLs", () => {
  draw("| Plan | Seats |\n|---|--:|\n| Team | 40 |\n\n- [x] ~~Send~~ www.example.com\n- [ ] Sign")
  expect(screen.getByRole("cell", { name: "40" }).style.textAlign).toBe("right")
  expect(screen.getAllByRole("listitem").map((item) => item.textContent)).toEqual([
    "Done: Send www.example.com",
    "Not done: Sign",
  ])
  expect(screen.getByText("Send").localName).toBe("del")
  expect(screen.getByRole("link").getAttribute("href")).toBe("http://www.example.com")
})

test.each([
  ["<script>alert(1)</script>", "<script>alert(1)</script>"],
  ['<iframe src="https://example.com"></iframe>', '<iframe src="https://example.com"></iframe>'],
  ["Dear <name>, <img src=x onerror=alert(1)>", "Dear <name>, <img src=x onerror=alert(1)>"],
  ["a<!-- hidden -->b", "ab"],
  ["[x](javascript:alert(1))", "x"],
  ["[x](JaVa&#x53;cript:alert(1))", "x"],
  ["[x](<java\tscript:alert(1)>)", "x"],
  ["[x][r]\n\n[r]: vbscript:run", "x"],
  ["<javascript:alert(1)>", "javascript:alert(1)"],
  ["[x](data:text/html,hello)", "x"],
  ["[x](orvo://desktop/logout)", "x"],
  ["[x](file:///etc/passwd)", "x"],
  ["![x](javascript:alert(1))", "x"],
  ["![x](data:image/svg+xml,hello)", "x"],
])("%j is only text", (text, shown) => {
  const container = draw(text)
  expect([tagsIn(container), container.textContent]).toEqual([["p"], shown])
})

test.each([200, 10_000])("quotes nested %i deep are shown as plain text", (depth) => {
  expect(tagsIn(draw(`${">".repeat(depth)} x`))).toEqual(["p"])
})

test.each([
  ["nested bullets", `${"- ".repeat(10_000)}x`, "p"],
  ["nested numbers and quotes", `${"1. > ".repeat(5000)}x`, "p"],
  ["a long rule", "- ".repeat(500), "h1"],
])("only a line of marks that would stall the parser is shown as plain text: %s", (_name, line, firstTag) => {
  expect(tagsIn(draw(`# Title\n\n${line}`))[0]).toBe(firstTag)
})

test.each([
  ["unclosed emphasis", "*a_ ".repeat(500), "p"],
  ["brackets without end", "a]".repeat(5000), "p"],
  ["a long list of bold labels", "- **Owner:** Ada\n".repeat(250), "h1"],
  ["code full of underscores", `\`\`\`\n${"_id\n".repeat(500)}\`\`\``, "h1"],
])("only marks that would stall the parser are shown as plain text: %s", (_name, body, firstTag) => {
  expect(tagsIn(draw(`# Title\n\n${body}`))[0]).toBe(firstTag)
})

test("a text that takes the parser too long is shown as plain text", () => {
  const clock = vi.spyOn(performance, "now").mockImplementation(() => clock.mock.calls.length * 100)
  onTestFinished(() => clock.mockRestore())
  expect(tagsIn(draw(`# Title\n\n${"a\n=\n".repeat(2000)}`))).toEqual(["p"])
})

test("<br> breaks a line, which a table cell can't do otherwise", () => {
  expect(draw("| a |\n|---|\n| one<br/>two |").querySelector("td")!.innerHTML).toBe("one<br>two")
})

test.each(["https://example.com/a", "/threads/1", "mailto:mara@example.com"])(
  "a link to %s opens in a new window without opener or referrer",
  (href) => {
    draw(`[x](${href})`)
    const link = screen.getByRole("link")
    expect(["href", "target", "rel"].map((name) => link.getAttribute(name))).toEqual([
      href,
      "_blank",
      "noopener noreferrer",
    ])
  },
)

test("a footnote link goes to the note of its own text, without navigating", () => {
  draw("First[^1]\n\n[^1]: one")
  const link = draw("Second[^1]\n\n[^1]: two").querySelector("a")!
  expect(link.getAttribute("href")).toBe("#user-content-fn-1")
  const navigates = fireEvent.click(link)
  expect([navigates, document.activeElement?.textContent]).toEqual([false, expect.stringContaining("two")])
})

test.each([
  ["#next-steps", "Next steps!"],
  ["#next-steps-1", "Next steps"],
  ["#pr%C3%BCfung", "Prüfung"],
])("the link %s goes to the heading %j", (href, heading) => {
  const text = `[x](${href})\n\n# Next steps!\n\n## Prüfung\n\n## Next steps`
  fireEvent.click(draw(text).querySelector("a")!)
  expect(document.activeElement?.textContent).toBe(heading)
})

test("only embedded images load; others become links, and without media none is left", () => {
  const text = `![chart](${PIXEL}) ![logo](https://example.com/l.png) [![badge](/b.png)](https://example.com/ci)`
  const urls = (container: Element) =>
    [...container.querySelectorAll("img, a")].map((one) => [
      one.localName,
      one.getAttribute("src") ?? one.getAttribute("href"),
    ])
  expect(urls(draw(text))).toEqual([
    ["img", PIXEL],
    ["a", "https://example.com/l.png"],
    ["a", "https://example.com/ci"],
  ])
  expect(urls(draw(text, false))).toEqual([["a", "https://example.com/ci"]])
})

test("a streamed text keeps its DOM nodes while it grows and when it ends", () => {
  slowSibling(0)
  const { rerender } = render(<MarkdownText text="One" streaming />)
  const first = screen.getByText("One")
  rerender(<MarkdownText text={"One\n\nTwo\n\nThr"} streaming />)
  const second = screen.getByText("Two")
  rerender(<MarkdownText text={"One\n\nTwo\n\nThree"} />)
  expect([first.isConnected, second.isConnected, screen.getByText("Three").localName]).toEqual([true, true, "p"])
})

test("after a slow render, new text waits four times its cost; a replaced or finished text doesn't wait", () => {
  const Slow = slowSibling(10)
  const wrapper = ({ children }: PropsWithChildren) => (
    <>
      {children}
      <Slow />
    </>
  )
  const { container, rerender } = render(<MarkdownText text="a" streaming />, { wrapper })
  rerender(<MarkdownText text="ab" streaming />)
  act(() => void vi.advanceTimersByTime(39))
  rerender(<MarkdownText text="abc" streaming />)
  expect(container.textContent).toBe("a")
  act(() => void vi.advanceTimersByTime(1))
  expect(container.textContent).toBe("abc")

  rerender(<MarkdownText text="x" streaming />)
  expect(container.textContent).toBe("x")
  rerender(<MarkdownText text="xy" />)
  expect([container.textContent, vi.getTimerCount()]).toEqual(["xy", 0])
})
