import { readFileSync } from "node:fs"
import { createRequire } from "node:module"
import type axeCore from "axe-core"
import type { Page } from "playwright-core"

declare const axe: typeof axeCore

const AXE_SOURCE = readFileSync(createRequire(import.meta.url).resolve("axe-core/axe.min.js"), "utf8")

/** Waits for animations to end, because the contrast of text that is still fading in is too low. Skips endless ones. */
const motionsEnded = () =>
  Promise.allSettled(
    document
      .getAnimations()
      .filter((motion) => motion.effect?.getComputedTiming().endTime !== Infinity)
      .map((motion) => motion.finished),
  ).then(() => undefined)

/**
 * The serious and critical accessibility faults of the page's current state, one line for each element:
 * `expect(await seriousFaults(page)).toEqual([])`. `within` is a selector for the part to check.
 */
export const seriousFaults = async (page: Page, within = "html"): Promise<ReadonlyArray<string>> => {
  // Evaluated instead of added as a script element, which the desktop app's content security policy would block.
  if (!(await page.evaluate(() => "axe" in globalThis))) await page.evaluate(AXE_SOURCE)
  await page.evaluate(motionsEnded)
  const { violations } = await page.evaluate(
    (selector) => axe.run(selector, { resultTypes: ["violations"], iframes: false }),
    within,
  )
  return violations
    .filter(({ impact }) => impact === "serious" || impact === "critical")
    .flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 200)} ${failureSummary}`),
    )
}
