import { readdirSync } from "node:fs"
import type { Page } from "playwright-core"
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest"
import type { OverlayPillShowPayload, OverlayShowPayload } from "#contract/overlay/overlay.ts"
import { aCallCard, anAnswer, aPill, aRowPill } from "../payloads.fixture.ts"
import {
  type OverlayDesktop,
  pretendMacintosh,
  ROOM_NOISE,
  SPEECH,
  startOverlayDesktop,
} from "./overlay-desktop.fixture.ts"

/** Longer than the logo waits for a second click. */
const DOUBLE_CLICK_WAIT_MS = 500
const PATIENTLY = { timeout: 5000 }

let stage: OverlayDesktop
beforeAll(async () => void (stage = await startOverlayDesktop()), 60_000)
afterAll(() => stage.stop())
beforeEach(() => stage.clear())

const showPill = async (pill: OverlayPillShowPayload) => {
  await stage.manager("showPill", pill)
  return stage.page()
}
const showToast = async (toast: OverlayShowPayload) => {
  await stage.manager("show", toast)
  return stage.page()
}
const control = (page: Page, name: string) => page.locator(`[data-pill-control="${name}"]`)
const heard = () => stage.actions.map(({ action }) => action)
const bounds = async () => (await stage.window()).bounds
const letsClicksThrough = async () => (await stage.window()).clickThrough

/** Drags, and expects the window to follow every step to the pixel. */
const expectToFollow = async (...[element, steps]: Parameters<OverlayDesktop["drag"]>) => {
  const start = await bounds()
  await stage.drag(element, steps, ({ x, y }) =>
    expect.poll(bounds, PATIENTLY).toEqual({ ...start, x: start.x + x, y: start.y + y }),
  )
}

test("the page is two files, with its fonts inside, and may connect nowhere", async () => {
  expect(readdirSync(stage.pageFolder).toSorted()).toEqual(["index.html", "overlay.js"])
  const page = await showToast(anAnswer())
  expect(await page.evaluate(() => [...document.fonts].map(({ status }) => status))).toEqual(["loaded", "loaded"])
  await expect(page.evaluate(() => fetch("/overlay.js"))).rejects.toThrow("Failed to fetch")
})

test("only an answer that is too long for its card fades out, and its buttons stay on the card", async () => {
  const short = await showToast(anAnswer())
  expect(await short.locator("[data-cut]").count()).toBe(0)
  await stage.clear()

  const page = await showToast(anAnswer({ body: "Agree first.\n".repeat(20) }))
  await page.locator("[data-cut]").waitFor()
  expect(await page.locator("[data-toast-card]").boundingBox()).toMatchObject({ width: 360, height: 264 })
  await stage.click(page.getByRole("button", { name: "Copy" }))
  await expect.poll(heard, PATIENTLY).toEqual(["copy"])
})

test("what a screen reader says of a toast is not to be seen", async () => {
  const page = await showToast(aCallCard())
  expect(await page.locator("[aria-live]").boundingBox()).toMatchObject({ width: 1, height: 1 })
})

describe("the row pill", () => {
  test("leaves the corners of its window clear", async () => {
    const page = await showPill(aRowPill())
    const { height, width } = await bounds()
    const clip = { x: width - 1, y: height - 1, width: 1, height: 1 }
    const corner = await page.screenshot({ clip, omitBackground: true })
    const opacity = await page.evaluate(
      async (png) => {
        const canvas = new OffscreenCanvas(1, 1).getContext("2d")!
        canvas.drawImage(await createImageBitmap(new Blob([Uint8Array.from(png)])), 0, 0)
        return canvas.getImageData(0, 0, 1, 1).data[3]
      },
      [...corner],
    )
    expect(opacity).toBe(0)
  })

  test("follows a drag from the first pixel; 4 pixels are still a click, 5 are not", async () => {
    const page = await showPill(aRowPill())
    await expectToFollow(control(page, "expand"), [
      { x: -1, y: 0 },
      { x: -2, y: 2 },
    ])
    await expect.poll(heard, PATIENTLY).toEqual(["toggle_panel"])

    await expectToFollow(control(page, "expand"), [{ x: -3, y: 2 }])
    // Far outside the window as it stood at the press.
    await expectToFollow(control(page, "bars"), [
      { x: -400, y: -200 },
      { x: -420, y: -100 },
    ])
    await page.waitForTimeout(DOUBLE_CLICK_WAIT_MS)
    expect(heard()).toEqual(["toggle_panel"])
  })

  test("a double click on the logo opens the app and leaves the panel alone", async () => {
    const page = await showPill(aRowPill())
    await stage.click(control(page, "expand"), 2)
    await page.waitForTimeout(DOUBLE_CLICK_WAIT_MS)
    expect(heard()).toEqual(["expand"])
  })

  test("its controls answer at once, take no focus, and its two buttons don't drag", async () => {
    const page = await showPill(aRowPill())
    const start = await bounds()
    await stage.click(control(page, "bars"))
    await stage.drag(control(page, "primary"), [{ x: -8, y: 0 }])
    await stage.drag(control(page, "toggle-panel"), [{ x: -6, y: 0 }])
    await expect.poll(heard, PATIENTLY).toEqual(["open_transcript", "pause", "toggle_panel"])
    expect(await bounds()).toEqual(start)
    expect(await page.evaluate(() => document.activeElement?.tagName)).toBe("BODY")
  })
})

describe("the vertical pill", () => {
  test("is dragged and opened by its background, and not by its controls", async () => {
    const page = await showPill(aPill())
    const mark = page.getByRole("img", { name: "Orvo" })
    await expectToFollow(mark, [
      { x: -1, y: 0 },
      { x: -200, y: 60 },
    ])
    const dropped = await bounds()
    await stage.click(mark)
    await stage.click(control(page, "recap"))
    await stage.drag(control(page, "stop"), [{ x: -6, y: 0 }])
    await expect.poll(heard, PATIENTLY).toEqual(["expand", "recap", "stop"])
    expect(await bounds()).toEqual(dropped)
  })

  test("is widened by its grip, shows its labels from 180 pixels on, and always fills its window", async () => {
    const page = await showPill(aPill())
    expect(await control(page, "resize").count()).toBe(0)
    await pretendMacintosh(page)
    await showPill(aPill())
    const start = await bounds()

    for (const [dx, width, labels] of [
      [-135, 179, 0],
      [-1, 180, 1],
    ] as const) {
      await stage.drag(control(page, "resize"), [{ x: dx, y: 0 }])
      await expect.poll(bounds, PATIENTLY).toMatchObject({ width, x: start.x + start.width - width })
      const { height } = await bounds()
      await expect
        .poll(() => page.locator("#root > * > *").boundingBox(), PATIENTLY)
        .toEqual({ x: 0, y: 0, width, height })
      expect(await page.getByText("Stop transcribing").count()).toBe(labels)
    }
    expect(heard()).toEqual([])
  })

  test("draws no frame while nobody speaks, also in a room that is not quite silent", async () => {
    const page = await showPill(aPill())
    const session = await page.context().newCDPSession(page)
    let frames = 0
    session.on("Page.screencastFrame", ({ sessionId }) => {
      frames++
      void session.send("Page.screencastFrameAck", { sessionId }).catch(() => {}) // The last may find the page gone.
    })
    await session.send("Page.startScreencast")
    const framesDuring = async (levels: ReadonlyArray<number>) => {
      const before = frames
      await stage.play(levels, 700)
      return frames - before
    }

    expect(await framesDuring(SPEECH)).toBeGreaterThan(3)
    await expect.poll(() => framesDuring(ROOM_NOISE), { timeout: 10_000 }).toBe(0)
    expect([await framesDuring(ROOM_NOISE), await framesDuring([0])]).toEqual([0, 0])
    expect(await framesDuring(SPEECH)).toBeGreaterThan(3)
  })
})

describe("a call card", () => {
  test("takes clicks on itself and on its open menu, and lets them through everywhere else", async () => {
    const page = await showToast(aCallCard())
    const title = await stage.centreOf(page.getByText("Pellowby renewal", { exact: true }))
    const belowTitle = { x: title.x, y: title.y + 90 }
    const expectAt = async (point: typeof title, through: boolean) => {
      await stage.pointer("mouseMoved", point)
      await expect.poll(letsClicksThrough, PATIENTLY).toBe(through)
    }
    expect(await letsClicksThrough()).toBe(true)
    await expectAt(title, false)
    await expectAt(belowTitle, true)

    await stage.click(page.getByLabel("More actions"))
    const lastItem = await stage.centreOf(page.getByRole("menuitem", { name: "Join call" }))
    await expectAt(belowTitle, true)
    await expectAt(lastItem, false)

    await stage.click(page.getByText("Pellowby renewal", { exact: true }))
    await page.getByRole("menu").waitFor({ state: "detached" })
    await expectAt(lastItem, true)
    expect(heard()).toEqual([])
  })

  test("sends what is chosen with its calendar event, without taking the focus", async () => {
    const page = await showToast(aCallCard())
    await stage.click(page.getByLabel("More actions"))
    await stage.click(page.getByRole("menuitem", { name: "Join call" }))
    await page.getByRole("menu").waitFor({ state: "detached" })
    await stage.click(page.getByRole("button", { name: "Join and transcribe" }))
    await stage.click(page.getByLabel("Dismiss"))

    const fromCard = { kind: "toast", variant: "call_card" }
    await expect
      .poll(() => stage.actions, PATIENTLY)
      .toEqual([
        { ...fromCard, action: "primary", actionId: "join_call", calendarEventId: "event-1" },
        { ...fromCard, action: "primary", actionId: "join_and_transcribe", calendarEventId: "event-1" },
        { ...fromCard, action: "dismiss" },
      ])
    expect(await page.evaluate(() => document.activeElement?.tagName)).toBe("BODY")
  })
})
