import { join } from "node:path"
import type { Page } from "playwright-core"
import { test } from "vitest"
import type { Theme } from "#contract/shell/desktop-preferences.ts"
import type { OverlayPillShowPayload } from "#contract/overlay/overlay.ts"
import { seriousFaults } from "../../../e2e/accessibility.ts"
import { ROOT } from "../../../scripts/builds.ts"
import { aPill } from "../payloads.fixture.ts"
import { type OverlayDesktop, pretendMacintosh, settle, startOverlayDesktop } from "./overlay-desktop.fixture.ts"
import { ROW_PILL_SCENES, TOAST_SCENES, VERTICAL_PILL_SCENES } from "./scenes.fixture.ts"

/** Screenshots for people to look at; no test compares them. */
const PICTURES = join(ROOT, "build/pictures/overlay")
const WAVE_RISE_MS = 300

type Scenes = AsyncGenerator<readonly [name: string, page: Page]>

async function* toasts(stage: OverlayDesktop, theme: Theme): Scenes {
  await stage.manager("setTheme", theme)
  for (const [name, toast] of Object.entries(TOAST_SCENES)) {
    await stage.manager("show", toast)
    const page = await stage.page()
    yield [name, page]
    if ((toast.callCard?.actions.length ?? 0) > 1) {
      await stage.click(page.getByLabel("More actions"))
      await stage.pointer("mouseMoved", await stage.centreOf(page.getByRole("menuitem").nth(1)))
      yield [`${name} with its menu`, page]
    }
    await stage.clear()
  }
}

async function* pills(stage: OverlayDesktop, theme: Theme): Scenes {
  async function* inLayout(layout: string, states: Readonly<Record<string, OverlayPillShowPayload>>): Scenes {
    for (const [name, pill] of Object.entries(states)) {
      await stage.manager("showPill", { ...pill, theme })
      const page = await stage.page()
      await stage.manager("sendPillSpeaker", "Ines Grijalva")
      for (const level of [0.3, 0.4]) await stage.manager("sendPillLevel", level)
      await page.waitForTimeout(WAVE_RISE_MS)
      yield [`${layout} ${name}`, page]
    }
  }

  yield* inLayout("row", ROW_PILL_SCENES)
  yield* inLayout("narrow", VERTICAL_PILL_SCENES)
  const page = await stage.page()
  await pretendMacintosh(page)
  await stage.manager("showPill", aPill({ theme }))
  await stage.drag(page.locator('[data-pill-control="resize"]'), [{ x: -152, y: 0 }])
  await stage.pointer("mouseMoved", { x: 0, y: 0 })
  await page.getByText("Catch me up").waitFor()
  yield* inLayout("wide", VERTICAL_PILL_SCENES)
}

const pastTheWindowEdge = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll("button, #root > * > *")]
      .filter((element) => {
        const { bottom, left, right, top } = element.getBoundingClientRect()
        return left < 0 || top < 0 || right > innerWidth || bottom > innerHeight
      })
      .map(({ outerHTML }) => `cut off: ${outerHTML.slice(0, 120)}`),
  )

test.concurrent.for(["dark", "light"] as const)(
  "in the %s theme every card, notice, answer and pill fits its window and can be read",
  async (theme, { expect, onTestFinished }) => {
    const stage = await startOverlayDesktop()
    onTestFinished(stage.stop)
    const faults: Array<string> = []
    for (const scenes of [toasts, pills]) {
      for await (const [name, page] of scenes(stage, theme)) {
        await settle(page)
        await page.screenshot({ path: join(PICTURES, `${theme} ${name}.png`), omitBackground: true })
        const found = [...(await pastTheWindowEdge(page)), ...(await seriousFaults(page))]
        faults.push(...found.map((fault) => `${name}: ${fault}`))
      }
    }
    expect(faults).toEqual([])
  },
)
