// @vitest-environment happy-dom
import { act, fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { renderApp, renderAppHook, renderPage } from "#testing/render-app.tsx"
import { recordTimeouts, stopClock, until } from "#testing/time.ts"
import type { ArtifactDetail } from "#web/api/artifacts/artifact.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { ArtifactReferenceCard } from "../cards/artifact-reference-card.tsx"
import { TranscriptReferenceCard } from "../cards/transcript-reference-card.tsx"
import { artifactCardId, useResolvedArtifactCards } from "../cards/use-resolved-artifact-cards.ts"
import { chooseFromMenu, press } from "../menus.fixture.ts"
import { ArtifactPanel } from "./artifact-panel.tsx"
import { useArtifactPanel } from "./use-artifact-panel.ts"
import { useArtifact } from "./use-artifact.ts"

const ONE_ARTIFACT = /artifacts\/[\da-f-]{36}$/

const NOTES: ArtifactDetail = {
  id: "a",
  kind: "document",
  mimeType: "text/markdown",
  text: "Text",
  sourceRef: { type: "thread", ref: "t", label: "Notes [sha256:ab]" },
  threadId: "t",
  workspaceId: "w",
  status: "ready",
  createdAt: "2026-03-04T15:07:00.000Z",
}

const withArtifacts = async () => {
  const backend = await connectToLocalBackend()
  const add = (name: string, text = "Text") => backend.world.library.addArtifact({ ownerId: MARA.id, name, text })
  return { ...backend, backend, add, notes: add("Notes"), plan: add("Plan") }
}

test("an artifact follows its changes, outlasts a failed refresh, and is not found once it is deleted", async () => {
  const { backend, controls, notes, world } = await withArtifacts()
  const { result } = await renderAppHook(() => useArtifact(notes.id), { backend })
  await waitFor(() => expect(result.current.data?.text).toBe("Text"))
  world.library.rewrite(notes, "Second")
  await waitFor(() => expect(result.current.data?.text).toBe("Second"))

  const before = result.current
  controls.addFault({ path: ONE_ARTIFACT, refuse: { status: 500 } })
  world.library.rewrite(notes, "Third")
  await waitFor(() => expect(controls.requestsTo(ONE_ARTIFACT)).toHaveLength(3))
  expect(result.current).toEqual(before)

  world.library.remove(notes)
  await waitFor(() => expect(result.current).toEqual({ data: null, loading: false, error: null, notFound: true }))
})

test("an artifact that was changed while the event stream was down is read after the reconnect", async () => {
  recordConsole("error")
  const { backend, cutConnections, notes, world } = await withArtifacts()
  const { result } = await renderAppHook(() => useArtifact(notes.id), { backend })
  await until(() => result.current.data?.text === "Text")
  const pass = stopClock()
  const delays = recordTimeouts()
  cutConnections()
  await until(() => delays.some((ms) => ms >= 3000 && ms < 5000))
  world.library.rewrite(notes, "Second")
  await pass(5000)
  await until(() => result.current.data?.text === "Second")
  expect(result.current.error).toBeNull()
})

test("an artifact from an unknown kind of source is not found", async () => {
  const { backend, controls, notes } = await withArtifacts()
  const body = { ...NOTES, sourceRef: { ...NOTES.sourceRef, type: "hologram" } }
  controls.addFault({ path: ONE_ARTIFACT, refuse: { status: 200, body } })
  const { result } = await renderAppHook(() => useArtifact(notes.id), { backend })
  await waitFor(() => expect(result.current).toMatchObject({ data: null, notFound: true }))
})

test("the panel closes only when the artifact that it shows is deleted, and failures reach the caller", async () => {
  const events = recordAnalytics()
  const { backend, notes, plan } = await withArtifacts()
  const { result } = await renderAppHook(useArtifactPanel, { backend })
  act(() => result.current.select(notes.id))
  await act(() => result.current.rename(notes.id, "Minutes"))
  await act(() => result.current.deleteArtifact(plan.id))
  await expect(result.current.rename(plan.id, "Gone")).rejects.toMatchObject({ _tag: "ArtifactNotFound" })
  expect([result.current.selectedId, notes.name]).toEqual([notes.id, "Minutes"])

  await act(() => result.current.deleteArtifact(notes.id))
  expect(result.current.isOpen).toBe(false)
  expect(events.map(([name]) => name)).toEqual([
    "artifact.viewed",
    "artifact.renamed",
    "artifact.deleted",
    "artifact.deleted",
  ])
})

test("an artifact's rename and deletion count as made when only their answers were lost", async () => {
  const { backend, controls, notes, world } = await withArtifacts()
  const { result } = await renderAppHook(useArtifactPanel, { backend })
  controls.addFault({ path: ONE_ARTIFACT, drop: "answer" })
  await act(() => result.current.rename(notes.id, "Minutes"))
  expect(notes.name).toBe("Minutes")
  controls.addFault({ path: ONE_ARTIFACT, drop: "answer" })
  await act(() => result.current.deleteArtifact(notes.id))
  expect(world.library.artifacts).not.toContain(notes)
})

test.for([
  [{ threadId: null }, true, "This removes it from this workspace."],
  [{}, true, "This removes it from this thread and this workspace."],
  [{ workspaceId: null }, false, "This removes it from this thread."],
] as const)("the panel says what deleting %j removes", async ([fields, inWorkspace, text]) => {
  const onDelete = vi.fn<(id: string) => void>()
  await renderPage(
    <ArtifactPanel
      artifact={{ ...NOTES, ...fields }}
      inWorkspace={inWorkspace}
      onClose={() => {}}
      onDelete={onDelete}
    />,
  )
  await chooseFromMenu("More actions", "Delete")
  await screen.findByRole("dialog", { name: "Delete Notes?", description: text })
  await press("Delete")
  expect(onDelete.mock.calls).toEqual([["a"]])
})

test("after a cancelled deletion, the focus returns to the panel's menu button", async () => {
  await renderPage(<ArtifactPanel artifact={NOTES} onClose={() => {}} onDelete={() => {}} />)
  await chooseFromMenu("More actions", "Delete")
  await press("Cancel")
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("button", { name: "More actions" })))
})

test("a running export can't be started again", async () => {
  const onExport = vi.fn<(id: string, provider: string) => void>()
  const isExporting = () => onExport.mock.calls.length > 0
  const panel = () => (
    <ArtifactPanel artifact={NOTES} onClose={() => {}} onExport={onExport} isExporting={isExporting} />
  )
  const { rerender } = await renderApp(panel())
  await press("Open in Google Drive")
  rerender(panel())
  await press("Open in Google Drive")
  expect(onExport.mock.calls).toEqual([["a", "drive"]])
  expect(screen.queryByRole("button", { name: "More actions" })).toBeNull()
})

test("cards stay visible while their ids change, and one whose artifact is deleted says so", async () => {
  const { backend, controls, notes, plan, world } = await withArtifacts()
  const props: ReadonlyArray<string> = [notes.id, plan.id]
  const { rerender, result } = await renderAppHook(useResolvedArtifactCards, { backend, props })
  await waitFor(() => expect(result.current.resolved).toBe(true))

  controls.addFault({ path: /resolve-cards/, delayMs: 100 })
  rerender([plan.id])
  expect(result.current.data.map(artifactCardId)).toEqual([plan.id])
  expect(result.current).toMatchObject({ loading: true, resolved: false })
  world.library.remove(plan)
  await waitFor(() => expect(result.current.data).toMatchObject([{ state: "deleted", label: "Plan" }]))
})

test("cards that couldn't be resolved are requested again", async () => {
  const { backend, controls, notes } = await withArtifacts()
  controls.addFault({ path: /resolve-cards/, refuse: { status: 500 } })
  const advance = stopClock()
  const { result } = await renderAppHook(useResolvedArtifactCards, { backend, props: [notes.id] })
  while (!result.current.resolved) await advance(READ_RETRY.firstMs)
  expect(result.current.data.map(artifactCardId)).toEqual([notes.id])
})

test("a card opens at once, and gains its format and buttons with the full artifact", async () => {
  const events = recordAnalytics()
  const { backend, controls, notes } = await withArtifacts()
  controls.addFault({ path: ONE_ARTIFACT, delayMs: 200 })
  const summary = { ...NOTES, id: notes.id, label: "Notes", sourceType: "thread", sourceId: null }
  const onClick = vi.fn<(id: string) => void>()
  await renderApp(<ArtifactReferenceCard artifact={summary} onClick={onClick} instrumentation={getAnalytics()} />, {
    backend,
  })
  fireEvent.click(screen.getByRole("button"))
  expect(onClick.mock.calls).toEqual([[notes.id]])
  expect(events).toEqual([["artifact.reference.clicked", { artifactId: notes.id, artifactKind: "document" }]])
  await screen.findByRole("button", { name: "Download Notes" })
  screen.getByText("Document · Markdown")
})

test("a card appears once its artifact, which couldn't be read at first, can be", async () => {
  const { add, backend, controls } = await withArtifacts()
  const { id } = add("Call", "[Ada] [00:00:05]: Hello")
  controls.addFault({ path: ONE_ARTIFACT, refuse: { status: 500 } })
  const advance = stopClock()
  await renderApp(<TranscriptReferenceCard artifactId={id} onClick={() => {}} />, { backend })
  while (!screen.queryByText("Hello")) await advance(READ_RETRY.firstMs)
  expect(controls.requestsTo(ONE_ARTIFACT)).toHaveLength(2)
})

test.for([5, 6])("a transcript card of %d entries shows five, and fades only if there are more", async (count) => {
  const { add, backend } = await withArtifacts()
  const { id } = add("Call", "[Ada] [00:00:05]: Hello\n".repeat(count).trim())
  await renderApp(<TranscriptReferenceCard artifactId={id} onClick={() => {}} />, { backend })
  expect(await screen.findAllByText("Hello")).toHaveLength(5)
  expect(screen.queryAllByTestId("transcript-card-fade")).toHaveLength(count - 5)
})
