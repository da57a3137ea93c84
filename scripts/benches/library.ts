import { MARA } from "#local/backend/world.ts"
import { benchSteps } from "./support/main-thread.ts"
import { withWebApp } from "./support/web-app.ts"

const ENTRIES = 1000
const HOUR_MS = 3_600_000

/** The library page of the built web app, while it pages through a thousand entries and once it has them all. */
export const benchLibrary = (): Promise<void> =>
  withWebApp(async ({ backend, page, signIn }) => {
    for (let index = 0; index < ENTRIES; index++) {
      const createdAt = Date.now() - index * HOUR_MS
      backend.world.library.addArtifact({ ownerId: MARA.id, name: `Notes on deal ${index}`, text: "Notes", createdAt })
    }
    await signIn()
    await page.goto("/artifacts")
    await page.getByText("Notes on deal 0").waitFor()
    await page.mouse.move(760, 400)
    await page.waitForTimeout(1000) // What loads after the first screen.

    const title = `Library with ${ENTRIES} entries`
    await benchSteps(page, {
      title: `${title}, as its pages arrive`,
      rounds: 150,
      steps: { scrolling: () => page.mouse.wheel(0, 120) },
    })

    const last = page.getByText(`Notes on deal ${ENTRIES - 1}`)
    while ((await last.count()) === 0) await page.mouse.wheel(0, 5000)
    await benchSteps(page, { title: `${title}, all loaded`, steps: { scrolling: () => page.mouse.wheel(0, -120) } })
  })
