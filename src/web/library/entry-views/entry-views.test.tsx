// @vitest-environment happy-dom
import { act, fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { nameOf } from "#local/backend/library/entry-views.ts"
import { IDRIS, MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderAppHook } from "#testing/render-app.tsx"
import { recordTimeouts, stopClock, until } from "#testing/time.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { threadEventLog, withEvent } from "#web/threads/events/thread-event-log.ts"
import { useAttachedEntries } from "../entries/use-attached-entries.ts"
import { usePinnedEntries } from "../entries/use-pinned-entries.ts"
import { chooseFromMenu, openMenu, press } from "../menus.fixture.ts"
import { attachedEntryRows } from "./attached-entry-rows.tsx"
import { LibraryEntryPage } from "./library-entry-page.tsx"
import { LibraryEntryPanel } from "./library-entry-panel.tsx"

const PLAN = "Vessim Freight: rollout plan"
const GUIDE = "Answering pricing objections"
const AGENDA = "Agenda — Tindral: site visit"
/**
 * Matches only the start of the label, which ends with the entry's name, so that one pattern
 * serves for each entry and still fits after a rename.
 */
const MENU = /^More actions for/

/**
 * Looks among artifacts and agendas for the name under which an entry is shown. The connection is
 * returned both spread and whole: tests pick `world` or `controls` from it, and rendering needs
 * `backend` itself.
 */
const backendWith = async (name: string) => {
  const backend = await connectToLocalBackend()
  const { agendas, library } = backend.world
  return { ...backend, backend, entry: [...library.artifacts, ...agendas.all].find((each) => nameOf(each) === name)! }
}

/**
 * `prepare` runs once the entry is found but before anything renders, so its faults and changes of
 * access already apply to the page's first requests.
 */
const openPage = async (name: string, prepare?: (setUp: Awaited<ReturnType<typeof backendWith>>) => void) => {
  const setUp = await backendWith(name)
  prepare?.(setUp)
  const calls = { onClose: vi.fn<() => void>(), onOpenThread: vi.fn<() => void>() }
  const page = <LibraryEntryPage entryKey={encodeLibraryEntryRef(setUp.entry.ref)} entryPoint="link" {...calls} />
  return { ...setUp, ...calls, ...(await renderApp(page, { backend: setUp.backend })) }
}

// The order of the items counts too. The guide, which is shared with the viewer, offers neither
// Rename nor Delete.
test.for([
  [PLAN, ["Pin", "Rename", "Duplicate", "Delete"]],
  ["Transcript — Tindral: site visit", ["Pin", "Delete"]],
  [AGENDA, ["Pin", "Rename"]],
  [GUIDE, ["Pin", "Duplicate"]],
] as const)("the menu of %s", async ([name, items]) => {
  await openPage(name)
  expect(await openMenu(MENU)).toEqual(items)
})

test("a document that begins with its own name shows it once", async () => {
  await openPage(PLAN)
  // Waits for a heading from the body: before it loads, the name would stand there once in any
  // case and the count would prove nothing.
  await screen.findByRole("heading", { name: "Proposed steps" })
  expect(screen.getAllByRole("heading", { name: PLAN })).toHaveLength(1)
})

test("a rename needs a name, and its failure is told", async () => {
  const { controls } = await openPage(PLAN)
  await chooseFromMenu(MENU, "Rename")
  const field = await screen.findByRole("textbox", { name: "artifact name" })
  fireEvent.change(field, { target: { value: " " } })
  await press("Rename")
  screen.getByText("Required")

  controls.addFault({ method: "PATCH", path: /entries/, refuse: { status: 503 } })
  fireEvent.change(field, { target: { value: "Rollout" } })
  await press("Rename")
  await screen.findByText("Couldn't rename artifact")
  // The blank name sent no request, and the refused one wasn't repeated. Reads match this path as
  // well, hence the filter.
  expect(controls.requestsTo(/entries/).filter(({ method }) => method === "PATCH")).toHaveLength(1)
})

test("no failure is told when only the answers to a rename and a deletion were lost", async () => {
  const { controls, entry, onClose } = await openPage(PLAN)
  // Ends after the entry's id, so that the faults leave longer paths such as the body's alone.
  const entryPath = /entries\/[^/]+$/
  controls.addFault({ method: "PATCH", path: entryPath, drop: "answer" })
  await chooseFromMenu(MENU, "Rename")
  fireEvent.change(await screen.findByRole("textbox", { name: "artifact name" }), { target: { value: "Rollout" } })
  await press("Rename")
  // Looks at the backend's own entry, since the page gets no answer that would show the rename was
  // carried out.
  await until(() => nameOf(entry) === "Rollout")
  controls.addFault({ method: "DELETE", path: entryPath, drop: "answer" })
  await chooseFromMenu(MENU, "Delete")
  await press("Delete")
  await until(() => onClose.mock.calls.length > 0)
  expect(screen.queryByText(/^Couldn't/)).toBeNull()
})

test("the toast of a duplicate opens the copy, also when only the answer was lost", async () => {
  const { address, controls, world } = await openPage(GUIDE)
  controls.addFault({ method: "POST", path: /duplicate$/, drop: "answer" })
  await chooseFromMenu(MENU, "Duplicate")
  await press("Open")
  // The backend appends the copy, so it is the last artifact.
  const copy = world.library.artifacts.at(-1)!
  await waitFor(() => expect(decodeURIComponent(address())).toBe(`/artifacts/artifact:${copy.id}?from=toast`))
})

test("an opened entry is tracked and recorded once, starts a thread, and closes when it is withdrawn", async () => {
  const events = recordAnalytics()
  const { controls, entry, onClose, onOpenThread, world } = await openPage(GUIDE)
  await chooseFromMenu(MENU, "Pin")
  controls.addFault({ method: "POST", path: /thread$/, drop: "answer" })
  await press("Start thread")
  await screen.findByRole("button", { name: "Thread" })
  expect(onOpenThread.mock.calls).toEqual([
    [{ kind: "open", threadId: world.threads.all.at(-1)!.id, artifactId: null }],
  ])

  // With nobody invited, the viewer loses access while the page is open, and the page answers by
  // closing.
  world.library.share(entry, IDRIS, { inviteeIds: [] })
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
  expect(screen.queryByText(/discount/)).toBeNull()
  const views = () => controls.requestsTo(/views$/).map(({ body }) => JSON.parse(body) as unknown)
  // One view and one close, although the entry was pinned and given a thread in between.
  await waitFor(() => expect(views()).toEqual([{ close: false }, { close: true }]))
  expect(events).toEqual([
    ["artifact_library.opened", { displayType: "markdown", ownership: "shared", entryPoint: "link" }],
    ["artifact.pinned", { displayType: "markdown", surface: "toolbar" }],
  ])
})

test("an entry whose thread is deleted while it is open starts another", async () => {
  const { entry, onOpenThread, registry, world } = await openPage(PLAN)
  await screen.findByRole("button", { name: "Thread" })
  world.threads.remove(world.threads.all.find(({ id }) => id === entry.threadId)!)
  const event = { type: "thread_list_changed", workspaceListChanged: false } as const
  // The event goes straight into the client's log. It needs `act` because the update comes from
  // outside React and re-renders the page.
  act(() => registry.update(threadEventLog, (log) => withEvent(log, event)))
  await press("Start thread")
  await waitFor(() => expect(onOpenThread).toHaveBeenCalledOnce())
  expect(onOpenThread.mock.lastCall).toMatchObject([{ threadId: world.threads.all.at(-1)!.id }])
})

test("an entry that may not be opened says so, and stays", async () => {
  // Access is gone before the first read, so there is no open entry to close: the page explains
  // itself instead.
  const { onClose } = await openPage(GUIDE, ({ entry, world }) => world.library.share(entry, IDRIS, { inviteeIds: [] }))
  await screen.findByText("You don't have access")
  expect(onClose).not.toHaveBeenCalled()
})

test("a body that failed to load can be tried again", async () => {
  // Only the body is refused, so the entry itself still loads and the error takes just the body's
  // place.
  await openPage(PLAN, ({ controls }) => controls.addFault({ path: /body$/, refuse: { status: 503 } }))
  await press("Try again")
  expect((await screen.findByRole("table")).textContent).toContain("Late arrivals")
})

test("the owner marks an agenda on its page, and a mark made elsewhere shows there", async () => {
  const { world } = await openPage(AGENDA)
  await press("Budget and timing, covered")
  // Relies on the opened agenda being the backend's last, and on the pressed topic being the last
  // in it.
  const agenda = world.agendas.all.at(-1)!
  await waitFor(() => expect(agenda.topics.at(-1)).toMatchObject({ covered: true, coveredBy: "seller" }))
  // Searching by pressed state makes each call wait until the button has reached that state.
  const mark = (pressed: boolean) => screen.findByRole("button", { name: "Budget and timing, covered", pressed })
  await mark(true)
  // Changes the topic on the backend without touching the page, which has to pick it up by itself.
  world.agendas.markByHand(agenda, agenda.topics.at(-1)!.id, false)
  await mark(false)
})

// The plan appears with and without a record to show that only the Google Drive button depends on
// it. The guide offers none of these buttons even with one.
test.for([
  { name: PLAN, hasRecord: true, buttons: ["Copy", "Download", "Open in Google Drive"] },
  { name: PLAN, hasRecord: false, buttons: ["Copy", "Download"] },
  { name: GUIDE, hasRecord: true, buttons: [] },
  { name: AGENDA, hasRecord: false, buttons: [] },
])("the panel of $name offers $buttons", async ({ buttons, hasRecord, name }) => {
  const { backend, entry } = await backendWith(name)
  const recordId = hasRecord ? entry.id : null
  await renderApp(
    <LibraryEntryPanel entryRef={entry.ref} recordId={recordId} onClose={() => {}} onExport={() => {}} />,
    { backend },
  )
  // The alternatives cover the different entries, so one wait serves for each case.
  await screen.findByText(/Still open|Who decides|discount/)
  // A button without an `aria-label` yields an empty array, which `flatMap` drops.
  const labels = () => screen.getAllByRole("button").flatMap((button) => button.getAttribute("aria-label") ?? [])
  await waitFor(() => expect(labels()).toEqual([...buttons, `More actions for ${name}`, "Close"]))
})

test("a thread's attached entries are requested again after a failure", async () => {
  const { backend, controls, entry, world } = await backendWith(GUIDE)
  const threadId = world.threads.all.find(({ ownerId }) => ownerId === MARA.id)!.id
  world.library.attach(threadId, entry)
  controls.addFault({ path: /attached$/, refuse: { status: 500 } })
  // Stopped before rendering, so that the delay before the new request passes only when the test
  // advances it.
  const advance = stopClock()
  const { result } = await renderAppHook(() => useAttachedEntries(threadId), { backend })
  // Advances in a loop because one step may start the new request without its answer having
  // arrived.
  while (result.current.entries.length === 0) await advance(READ_RETRY.firstMs)
  expect(result.current.entries).toMatchObject([{ state: "open", entry: { name: GUIDE } }])
})

test("pins and a thread's attached entries follow changes made elsewhere", async () => {
  const { backend, entry, world } = await backendWith(GUIDE)
  const { id: threadId, ownerId } = world.threads.all[0]!
  world.library.attach(threadId, entry)
  world.library.setPinned(entry, ownerId, true)
  // One hook reads both lists, so that a single result can be compared. The attached keys show the
  // state: `artifact:` and an id for an open entry, `removed:0` for a withdrawn one in first
  // place.
  const useLists = () => ({
    pinned: usePinnedEntries().pins.map((pin) => pin.entry.name),
    attached: attachedEntryRows(useAttachedEntries(threadId).entries, () => {}).map(({ key }) => key),
  })
  const { result } = await renderAppHook(useLists, { backend })
  await waitFor(() => expect(result.current).toEqual({ pinned: [GUIDE], attached: [`artifact:${entry.id}`] }))
  // Withdrawing access takes the entry off the pins, but leaves its place in the thread as a
  // removed row.
  world.library.share(entry, IDRIS, { inviteeIds: [] })
  await waitFor(() => expect(result.current).toEqual({ pinned: [], attached: ["removed:0"] }))
  // Inviting the owner of the thread again brings both back without a new pin or attachment.
  world.library.share(entry, IDRIS, { inviteeIds: [ownerId] })
  await waitFor(() => expect(result.current).toEqual({ pinned: [GUIDE], attached: [`artifact:${entry.id}`] }))
})

test("an open entry catches up on a change that was made while the event stream was down", async () => {
  const { controls, cutConnections, entry, world } = await openPage(PLAN)
  await screen.findByRole("button", { name: "Thread" })
  // Lets the view be recorded before the clock stops and the connections are cut, so that this
  // request isn't caught up in either.
  await waitFor(() => expect(controls.requestsTo(/views$/)).toHaveLength(1))
  const pass = stopClock()
  const delays = recordTimeouts()

  cutConnections()
  // A delay in this range is the sign that a reconnection is pending. Renaming earlier could still
  // reach the page as an ordinary event.
  await until(() => delays.some((ms) => ms >= 3000 && ms < 5000))
  world.library.rename(entry, "Rollout")
  // Longer than the delays accepted above, so the pending reconnection falls due.
  await pass(5000)
  await until(() => screen.queryByRole("heading", { name: "Rollout" }))
  // One request from opening the page and one from catching up, which refreshes the body along
  // with the entry.
  expect(controls.requestsTo(/body$/)).toHaveLength(2)
})

const confirmDeletion = async () => {
  await chooseFromMenu(MENU, "Delete")
  await press("Delete")
}

test.for([
  { write: "deletion", view: "page", name: PLAN, start: confirmDeletion, method: "DELETE", path: /entries/ },
  { write: "deletion", view: "panel", name: PLAN, start: confirmDeletion, method: "DELETE", path: /entries/ },
  {
    write: "thread start",
    view: "page",
    name: GUIDE,
    // Wrapped in a function because the press must wait until the view is rendered and the answer
    // is held.
    start: () => press("Start thread"),
    method: "POST",
    path: /thread$/,
  },
])(
  "a $write answered after the $view has moved on takes the user nowhere",
  async ({ method, name, path, start, view }) => {
    const { backend, controls, entry, world } = await backendWith(name)
    // A single mock stands for closing and for opening a thread, so either way of taking the user
    // elsewhere is caught.
    const leave = vi.fn<() => void>()
    // The page is keyed by entry, so moving on mounts a new one, while the panel stays mounted and
    // gets another `entryRef`. A late answer has to be ignored in both cases.
    const show = ({ ref }: { readonly ref: EntryRef }) =>
      view === "panel" ? (
        <LibraryEntryPanel entryRef={ref} recordId={null} onClose={leave} />
      ) : (
        <LibraryEntryPage
          key={encodeLibraryEntryRef(ref)}
          entryKey={encodeLibraryEntryRef(ref)}
          onClose={leave}
          onOpenThread={leave}
        />
      )
    const { rerender } = await renderApp(show(entry), { backend })
    // Set before the write starts, so that its answer can't arrive while the first entry is still
    // shown.
    const release = controls.hold({ method, path })
    await start()

    // Relies on the backend's first artifact being another than the one opened.
    const next = world.library.artifacts[0]!
    rerender(show(next))
    // A deletion changes the first count and a started thread the second, so one comparison serves
    // for both writes.
    const counts = () => [world.library.artifacts.length, world.threads.all.length]
    const before = counts()
    release()
    await waitFor(() => expect(counts()).not.toEqual(before))
    // The write's answer left the backend before this change, so it has been handled once the change shows.
    world.library.rename(next, "Renamed")
    await screen.findByRole("heading", { name: "Renamed" })
    expect(leave).not.toHaveBeenCalled()
  },
)
