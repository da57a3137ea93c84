// @vitest-environment happy-dom
import { act, fireEvent, render, screen, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { toOwnersAgenda } from "#local/backend/library/entry-views.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { AgendaId } from "#web/api/agendas/agenda-id.ts"
import { press } from "../menus.fixture.ts"
import { AgendaLifecycleProvider, useAgendaLifecycleReport } from "./agenda-lifecycle.tsx"
import { AgendaView } from "./agenda-view.tsx"
import { LiveAgenda } from "./live-agenda.tsx"
import { useMeetingAgenda } from "./use-meeting-agenda.ts"

/**
 * Anchored at the end, so that a longer path below an agenda, such as a write, is not counted as a
 * read.
 */
const READ = /meeting-agendas\/[^/]+$/
const WRITE = /covered$/
const NOT_SAVED = "Couldn't save your last change · click the mark to try again"

/**
 * Sets up a thread of Mara's with two topics: "Price" has no items, "Rollout" has one. Unless
 * `isLive` is false, the agenda is live under the session id "call", which the test of another
 * recording relies on.
 */
const withAgenda = async ({ isLive = true } = {}) => {
  const backend = await connectToLocalBackend()
  const { agendas, threads } = backend.world
  const about = { ownerId: MARA.id, title: "Review" }
  const threadId = threads.add(about).id
  const agenda = agendas.save({
    ...about,
    threadId,
    topics: [{ text: "Price" }, { text: "Rollout", items: ["Depots"] }],
  })
  if (isLive) agendas.goLive(agenda, "call")
  return { ...backend, backend, agenda, agendas, threadId, priceId: agenda.topics[0]!.id }
}

const Agenda = ({ threadId, callId }: { readonly threadId: string; readonly callId?: string }) => (
  <LiveAgenda state={useMeetingAgenda(threadId)} sourceSessionId={callId} />
)

test("two quick marks on an agenda are sent in order, and every view shows the latest state throughout", async () => {
  const { agenda, backend, controls, priceId, threadId } = await withAgenda()
  const shown: Array<boolean | undefined> = []
  // Marks go through the first hook and are observed through the second, so the test fails if the
  // two don't share them. Only changes are recorded, and the undefined state before loading is
  // not.
  const useTwoViews = () => {
    const [one, other] = [useMeetingAgenda(threadId), useMeetingAgenda(threadId)]
    if (shown.at(-1) !== other.agenda?.topics[0]!.covered) shown.push(other.agenda?.topics[0]!.covered)
    return one
  }
  const { result } = await renderAppHook(useTwoViews, { backend })
  await waitFor(() => expect(result.current.agenda).not.toBeNull())
  const { revision } = agenda

  // The delay keeps the first write unanswered while the second mark is made.
  controls.addFault({ path: WRITE, delayMs: 100 })
  act(() => result.current.setCovered(priceId, true))
  act(() => result.current.setCovered(priceId, false))
  await waitFor(() => expect(result.current.agenda?.revision).toBe(revision + 2))
  // The first answer says covered, but the second mark is still pending and stays on top of it.
  // Otherwise `true` would appear a second time.
  expect([shown, agenda.topics[0]!.covered]).toEqual([[false, true, false], false])
  const sent = controls.requestsTo(WRITE).map(({ body }) => JSON.parse(body) as unknown)
  // Both marks were made on the same agenda, before any answer, so both carry the revision from
  // before the first write.
  expect(sent).toMatchObject([{ expectedRevision: revision }, { expectedRevision: revision }])
})

test("a poll replaces a saved mark only with a newer revision", async () => {
  const { agenda, agendas, backend, controls, priceId, threadId } = await withAgenda()
  const { result } = await renderAppHook(() => useMeetingAgenda(threadId), { backend })
  await waitFor(() => expect(result.current.agenda).not.toBeNull())
  // Taken before the mark, so its revision is one lower than that of the saved answer.
  const older = toOwnersAgenda(agenda)
  act(() => result.current.setCovered(priceId, true))
  await waitFor(() => expect(result.current.agenda?.revision).toBe(older.revision + 1))

  // The failure in between shows when the older answer has arrived.
  controls.addFault({ path: READ, refuse: { status: 503 } })
  // Faults are used up in the order they were added: the first refresh fails, and the second
  // succeeds with the outdated agenda. The mark must survive both.
  controls.addFault({ path: READ, refuse: { status: 200, body: older } })
  for (const hasError of [true, false]) {
    act(result.current.refresh)
    await waitFor(() => expect(result.current.hasError).toBe(hasError))
    expect(result.current.agenda?.topics[0]!.covered).toBe(true)
  }

  // This change is made in the backend on top of the saved mark, so the next read is no longer
  // older than the write's answer and replaces it.
  agendas.markByHand(agenda, priceId, false)
  act(result.current.refresh)
  await waitFor(() => expect(result.current.agenda?.topics[0]!.covered).toBe(false))
})

test("a failed mark is rolled back with an error, which goes once the agenda has the requested state", async () => {
  const { agenda, agendas, backend, controls, priceId, threadId } = await withAgenda()
  await renderApp(<Agenda threadId={threadId} />, { backend })
  controls.addFault({ path: WRITE, refuse: { status: 503 } })
  await press("Price, covered")
  // Checked without waiting: the mark shows before the refusal has arrived.
  screen.getByRole("button", { name: "Price, covered", pressed: true })
  await screen.findByText(NOT_SAVED)
  // The first load and the refresh that follows a failed write. The second mark waits for both, so
  // that its own refresh brings the tracker's change.
  await waitFor(() => expect(controls.requestsTo(READ)).toHaveLength(2))

  // The tracker was first, so the second mark is refused as stale.
  controls.addFault({ path: WRITE, refuse: { status: 409 } })
  await press("Price, covered")
  // The refused mark asked for covered, and the tracker sets just that. Once the refresh brings
  // it, the agenda no longer differs from the failed mark, and the error goes.
  agendas.markCovered(agenda, priceId, "Agreed")
  await screen.findByText("Agreed")
  expect(screen.queryByText(NOT_SAVED)).toBeNull()
})

test("a failed mark keeps its error when the mark that was queued behind it is saved, until the next one", async () => {
  const { agenda, backend, controls, priceId, threadId } = await withAgenda()
  const { result } = await renderAppHook(() => useMeetingAgenda(threadId), { backend })
  await waitFor(() => expect(result.current.agenda).not.toBeNull())
  const [{ revision }, rolloutId] = [agenda, agenda.topics[1]!.id]
  controls.addFault({ path: READ, refuse: { status: 503 } }) // So that only the saved mark brings the next revision.
  // Only the write for "Price" is refused. The one for "Rollout" waits behind it and is saved,
  // which gives the single new revision awaited below.
  controls.addFault({ path: WRITE, refuse: { status: 503 } })
  act(() => result.current.setCovered(priceId, true))
  act(() => result.current.setCovered(rolloutId, true))
  await waitFor(() => expect(result.current.agenda?.revision).toBe(revision + 1))
  // "Price" is rolled back and its error stays, because that failure wasn't known yet when
  // "Rollout" was clicked.
  expect([result.current.agenda!.topics[0]!.covered, result.current.coverageError]).toEqual([false, true])

  // This click comes after the failure is on screen, so its success clears the error, though
  // "Price" is still unmarked.
  act(() => result.current.setCovered(rolloutId, false))
  await waitFor(() => expect(result.current.agenda?.revision).toBe(revision + 2))
  expect(result.current.coverageError).toBe(false)
})

test("the agenda is read at once when its call begins, then every five seconds until it is final or goes on", async () => {
  const { agenda, agendas, backend, controls, threadId } = await withAgenda({ isLive: false })
  const advance = stopClock()
  const { rerender, result } = await renderAppHook((watched: boolean) => useMeetingAgenda(threadId, watched), {
    backend,
    props: false,
  })
  await until(() => result.current.agenda)
  agendas.goLive(agenda, "call")
  // Starting to watch must cause a read by itself: the clock isn't advanced before the live phase
  // is expected.
  rerender(true)
  await until(() => result.current.agenda?.phase === "live")
  agendas.finalize(agenda)
  await advance(5000)
  await until(() => result.current.agenda?.phase === "final")
  rerender(false)
  await advance(60_000)
  // One read at first load, one when the call began and one after five seconds. The minute after
  // the final phase adds none, since the call is no longer watched.
  expect(controls.requestsTo(READ)).toHaveLength(3)

  agendas.goLive(agenda, "the same call, joined again")
  rerender(true)
  // A final agenda that is watched again is polled every ten seconds, not every five.
  await advance(10_000)
  await until(() => result.current.agenda?.phase === "live")
})

test("a failed first read stays on screen while it is tried again; a prepared agenda can't be marked", async () => {
  const events = recordAnalytics()
  const { backend, controls, threadId } = await withAgenda({ isLive: false })
  controls.addFault({ path: READ, refuse: { status: 503 } })
  await renderApp(<Agenda threadId={threadId} />, { backend })
  await press("Try again")
  // The notice must still be there right after the click, not give way to the loading text.
  screen.getByText("The agenda could not be loaded.")
  await screen.findByText("Price")
  // The only button is the disclosure of "Rollout". "Price" has no items to disclose, and before
  // the call no entry has a mark button.
  expect(screen.getAllByRole("button").map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining("0 of 1 covered"),
  ])
  // The failed read had no agenda to report, so the event comes once, after the retry.
  await waitFor(() => expect(events).toEqual([["meeting_agenda.viewed", { phase: "prep" }]]))
})

test("beside another recording the agenda says so, and has no current topic", async () => {
  const { agenda, agendas, backend, priceId, threadId } = await withAgenda()
  agendas.setFocus(agenda, priceId)
  const { rerender } = await renderApp(<Agenda threadId={threadId} callId="call" />, { backend })
  await screen.findByRole("listitem", { current: "step" })
  rerender(<Agenda threadId={threadId} callId="later call" />)
  // Both the sentence and the missing current topic follow from the changed `callId` alone, as the
  // agenda itself is the same.
  screen.getByText("This saved agenda belongs to an earlier recording of this meeting")
  expect(screen.queryByRole("listitem", { current: "step" })).toBeNull()
})

test("a public agenda collapses covered topics until they are opened, and names what Orvo added", () => {
  const done = { text: "Price", covered: true, outcome: null, addedByOrvo: false }
  const topics = [{ ...done, items: [{ ...done, text: "Discount", addedByOrvo: true }] }]
  render(<AgendaView view={{ form: "public", agenda: { title: "Review", topics } }} />)
  // Items in the collapsed list are hidden and so not found by role, which leaves the topic alone.
  // A public agenda has no status region either.
  expect([screen.getAllByRole("listitem").length, screen.queryByRole("status")]).toEqual([1, null])
  fireEvent.click(screen.getByRole("button", { expanded: false }))
  expect(screen.getAllByRole("listitem")[1]!.textContent).toBe("Discussed: DiscountAdded by Orvo")
})

test("a view reports its agenda opened, newer and closed, also to a reporter that fails", async () => {
  const reports: Array<string> = []
  // Records the kind first and then rejects, so each report is seen and fails.
  const reporter = ({ kind }: { readonly kind: string }) => Promise.reject(new Error(String(reports.push(kind))))
  const id = AgendaId.make("4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a09")
  const View = ({ revision }: { readonly revision: number }) => void useAgendaLifecycleReport({ id, revision })
  const view = (revision: number) => (
    <AgendaLifecycleProvider reporter={reporter}>
      <View revision={revision} />
    </AgendaLifecycleProvider>
  )
  const { rerender, unmount } = render(view(2))
  // Revision 1 is below the one first shown and 2 equals it, so neither is reported. Only 3 is
  // newer.
  for (const revision of [1, 2, 3]) rerender(view(revision))
  unmount()
  await waitFor(() => expect(reports).toEqual(["opened", "shown_newer", "closed"]))
})
