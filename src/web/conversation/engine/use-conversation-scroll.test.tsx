// @vitest-environment happy-dom
import { fireEvent, render } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { type ConversationScrollOptions, useConversationScroll } from "./use-conversation-scroll.ts"

const VISIBLE = 100

const Log = (options: ConversationScrollOptions) => {
  const { contentRef, handleScroll, scrollRef } = useConversationScroll(options)
  return (
    <div ref={scrollRef} onScroll={handleScroll}>
      <div>
        <div ref={contentRef}>
          <p />
          <button type="button" aria-expanded={false} data-opens-beside>
            Plan
          </button>
          <button type="button" aria-expanded={false}>
            Sources
          </button>
        </div>
      </div>
    </div>
  )
}

/** The simulated page has no layout, so the test says how tall the content is. */
const showLog = () => {
  const observers = new Set<() => void>()
  class Observer {
    readonly report: () => void
    constructor(report: () => void) {
      this.report = report
    }
    observe = () => observers.add(this.report)
    disconnect = () => observers.delete(this.report)
  }
  vi.stubGlobal("ResizeObserver", Observer)
  onTestFinished(() => void vi.unstubAllGlobals())

  const { container, rerender } = render(<Log deps={[]} />)
  const log = container.firstElementChild!
  const find = (selector: string) => log.querySelector(selector)!
  /** Browsers report at the end of each frame in which something has been laid out. */
  const endFrame = () => {
    for (const report of observers) report()
    return top
  }
  let [height, top] = [VISIBLE, 0]
  Object.defineProperties(log, {
    clientHeight: { value: VISIBLE },
    scrollHeight: { get: () => height },
    scrollTop: {
      get: () => top,
      set: (wanted: number) => {
        top = Math.min(wanted, height - VISIBLE)
      },
    },
  })
  return {
    /** Gives the log's paragraph a layout, and returns how to move it down, as content that arrives above it would. */
    layOutText: (start: number) => {
      let offset = start
      for (const box of log.querySelectorAll("div")) {
        box.getBoundingClientRect = () => new DOMRect(0, -top, 0, height)
      }
      Object.defineProperties(find("p"), {
        offsetHeight: { value: 40 },
        offsetParent: { value: log },
        offsetTop: { get: () => offset },
        getBoundingClientRect: { value: () => new DOMRect(0, offset - top, 0, 40) },
      })
      return (by: number) => (offset += by)
    },
    /** Each answers where the log stands afterwards. */
    draw: (newHeight: number, options: Partial<ConversationScrollOptions> = {}) => {
      height = newHeight
      rerender(<Log deps={[newHeight]} {...options} />)
      return endFrame()
    },
    growUnrendered: (newHeight: number, { scrollEventFirst = false } = {}) => {
      height = newHeight
      if (scrollEventFirst) fireEvent.scroll(log)
      return endFrame()
    },
    openBeside: () => fireEvent.click(find("[data-opens-beside]")),
    openSomething: () => fireEvent.click(find("button:last-child")),
    scrollTo: (wanted: number) => {
      top = wanted
      fireEvent.scroll(log)
    },
  }
}

test("the log follows new content until the user scrolls up, and again from near its end", () => {
  const { draw, growUnrendered, scrollTo } = showLog()
  expect([draw(500), growUnrendered(600, { scrollEventFirst: true })]).toEqual([400, 500])
  scrollTo(449)
  expect([draw(700), growUnrendered(800)]).toEqual([449, 449])
  scrollTo(650)
  expect(draw(900)).toBe(800)
})

test("a new suggestion or another conversation goes to the end, wherever the user reads", () => {
  const { draw, scrollTo } = showLog()
  draw(500)
  scrollTo(20)
  expect(draw(950, { suggestionScrollSignature: "one" })).toBe(850)
  scrollTo(20)
  expect(draw(1000, { resetKey: "other", suggestionScrollSignature: "one" })).toBe(900)
})

test("content that arrives above the text being read doesn't move it, also between two scroll events", () => {
  const { draw, growUnrendered, layOutText, scrollTo } = showLog()
  const pushText = layOutText(210)
  draw(500)
  scrollTo(200)
  pushText(70)
  expect([growUnrendered(570), growUnrendered(600, { scrollEventFirst: true })]).toEqual([270, 270])
  pushText(30)
  scrollTo(260)
  expect(growUnrendered(630)).toBe(290)
  pushText(300)
  expect(draw(990)).toBe(590)
})

test("what the user opens at the end unfolds downward, and the end is followed again once it is near", () => {
  const { draw, growUnrendered, openBeside, openSomething } = showLog()
  draw(500)
  openSomething()
  expect([growUnrendered(600), growUnrendered(700)]).toEqual([400, 400])
  openSomething()
  expect([growUnrendered(500), growUnrendered(600)]).toEqual([400, 500])
  // A panel beside the log makes it narrower, and its text longer.
  openBeside()
  expect(growUnrendered(800)).toBe(700)
})
