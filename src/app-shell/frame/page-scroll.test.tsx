// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { useRef } from "react"
import { expect, test } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { PageScroll } from "./page-scroll.ts"

const Frame = ({ hasOwnScroller }: { readonly hasOwnScroller: boolean }) => {
  const frame = useRef<HTMLElement>(null)
  return (
    <main ref={frame}>
      <PageScroll frame={frame} />
      {hasOwnScroller && <div data-page-scroller />}
    </main>
  )
}

test.each([
  ["main", false],
  ["[data-page-scroller]", true],
] as const)(
  "a new page starts at the top, and Back restores the scroll position of %s",
  async (name, hasOwnScroller) => {
    const { container, goTo, history } = await renderPage(<Frame hasOwnScroller={hasOwnScroller} />, { at: "/threads" })
    const scroller = container.querySelector(name)!
    scroller.scrollTop = 400
    await goTo("/threads?search=renewal")
    expect(scroller.scrollTop).toBe(400)
    await goTo("/threads/a")
    expect(scroller.scrollTop).toBe(0)
    await act(async () => history.back())
    expect(scroller.scrollTop).toBe(400)
  },
)
