import { MARA } from "#local/backend/world.ts"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import { benchSteps } from "./support/main-thread.ts"
import { withWebApp } from "./support/web-app.ts"

const ENTRIES = 1000
const HOUR_MS = 3_600_000
const LINES = 5000

const timeOf = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 19)
const TRANSCRIPT = Array.from({ length: LINES }, (_, line) => {
  const speaker = line % 3 === 0 ? MARA.name : "Ada Vessim"
  return `[${speaker}] [${timeOf(line * 6)}]: Line ${line}: we moved the northern runs to the new routes`
}).join("\n")

/**
 * The library page of the built web app, while it pages through a thousand entries and once it has them all, and the
 * page of a long transcript.
 */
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

    const transcript = { ownerId: MARA.id, name: "Transcript", text: TRANSCRIPT, kind: "transcript" } as const
    const { ref } = backend.world.library.addArtifact(transcript)
    await page.goto(`/artifacts/${encodeLibraryEntryRef(ref)}`)
    await page.getByText("Line 0:").hover()
    await benchSteps(page, {
      title: `Stored transcript of ${LINES} lines`,
      steps: { scrolling: () => page.mouse.wheel(0, 120) },
    })
  })
