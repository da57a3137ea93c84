// @vitest-environment happy-dom
import { act, fireEvent, screen, waitFor, within } from "@testing-library/react"
import { useState } from "react"
import { expect, onTestFinished, test, vi } from "vitest"
import { LIBRARY_PAGE_SIZE } from "#local/backend/library/library-page.ts"
import type { Artifact } from "#local/backend/library/library-store.ts"
import type { LocalBackend } from "#local/backend/server.ts"
import { OSKAR } from "#local/backend/team/individuals.ts"
import { IDRIS, MARA, SUNNIVA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { press } from "../menus.fixture.ts"
import { CopyShareLinkButton } from "./copy-share-link-button.tsx"
import { ManagedEntriesSection } from "./managed-entries-section.tsx"
import { ShareEntryDialog } from "./share-entry-dialog.tsx"
import { useManagedEntries } from "./use-managed-entries.ts"
import { ROSTER_SEARCH_DEBOUNCE_MS, rosterQuery, useRosterSearch } from "./use-roster-search.ts"
import { LINK_ACTIVITY_POLL_MS, useShareLinkActivity } from "./use-share-link.ts"

/**
 * Runs before the first render, so shares and faults set here meet the dialog's first requests.
 */
type Prepare = (backend: LocalBackend, notes: Artifact) => void

/**
 * The author defaults to the viewer; passing both gives a viewer who looks at somebody else's
 * entry.
 */
const withNotes = async (viewer = MARA, author = viewer) => {
  const backend = await connectToLocalBackend({ userId: viewer.id })
  return { backend, notes: backend.world.library.addArtifact({ ownerId: author.id, name: "Notes", text: "" }) }
}

const openDialog = async (prepare?: Prepare, viewer = MARA, author = viewer) => {
  const { backend, notes } = await withNotes(viewer, author)
  prepare?.(backend, notes)
  const entry = { entryRef: notes.ref, access: "only_you" } as const
  // The dialog is fixed open, so this spy shows only that closing was asked for.
  const onOpenChange = vi.fn<() => void>()
  const footerAction = <CopyShareLinkButton {...entry} />
  const dialog = (
    <ShareEntryDialog {...entry} name="Notes" open onOpenChange={onOpenChange} footerAction={footerAction} />
  )
  return { notes, onOpenChange, ...(await renderApp(dialog, { backend })) }
}

const modeButton = () => screen.getByRole("button", { name: /^Who has access/ })
const openModes = async () => {
  // The button stays disabled until the policy has loaded, and Enter would do nothing before that.
  await waitFor(() => expect(modeButton().getAttribute("aria-disabled")).toBeNull())
  fireEvent.keyDown(modeButton(), { key: "Enter" })
  return (await screen.findAllByRole("menuitemradio")).map((item) => item.textContent)
}
/**
 * The menu must be open already, as after `openModes`.
 */
const choose = (name: string) => fireEvent.click(screen.getByRole("menuitemradio", { name }))
const namesIn = (list: string) =>
  within(screen.getByRole("list", { name: list }))
    .getAllByRole("listitem")
    .map((item) => item.textContent)

const clipboardWrites = () => {
  const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue()
  // Restores the real clipboard method when the test ends, even if it fails.
  onTestFinished(() => write.mockRestore())
  return write
}

test("somebody without a team chooses between two modes, and choosing the current one sends nothing", async () => {
  const { controls, notes } = await openDialog(undefined, OSKAR)
  expect(await openModes()).toEqual(["Only you", "Anyone with the link"])
  // `hidden` widens the search to elements outside the accessibility tree, as the mode menu is
  // still open at this point.
  expect(screen.queryByRole("combobox", { hidden: true })).toBeNull()
  choose("Only you")
  await openModes()
  choose("Anyone with the link")
  await screen.findByText("Not opened yet")
  expect(notes.sharing?.mode).toBe("link")
  // Two choices were made, but the first was the current mode, so one PUT is expected.
  expect(controls.requestsTo(/access$/).filter(({ method }) => method === "PUT")).toHaveLength(1)
})

test("teammates are picked by keyboard, and stay picked when the invitation fails", async () => {
  // Both get a surname with W, so one search finds two teammates.
  const { controls, notes, onOpenChange } = await openDialog(({ world }) => {
    world.people.rename(IDRIS.id, "Idris Wexford")
    world.people.rename(SUNNIVA.id, "Sunniva Wray")
  })
  const field = await screen.findByRole("combobox")
  const key = (name: string) => fireEvent.keyDown(field, { key: name })
  // The first child of an option is the name's span; the email follows in a second one.
  const options = () => screen.queryAllByRole("option").map(({ firstChild }) => firstChild?.textContent)
  const advance = stopClock()
  // The clock is stopped, so the debounce passes only when it is advanced by hand.
  const type = async (value: string) => {
    fireEvent.change(field, { target: { value } })
    await advance(ROSTER_SEARCH_DEBOUNCE_MS)
    await until(() => options().length > 0)
  }
  act(() => field.focus())
  await type("w")
  expect(options()).toEqual(["Idris Wexford", "Sunniva Wray"])
  // The first Escape closes the list, and the dialog must ignore it; Enter then picks nobody, as
  // the list is closed.
  key("Escape")
  key("Enter")
  expect([options(), screen.queryByRole("list", { name: "People to invite" })]).toEqual([[], null])
  expect(onOpenChange).not.toHaveBeenCalled()
  // With the list closed, Escape now belongs to the dialog.
  key("Escape")
  expect(onOpenChange.mock.calls).toEqual([[false]])

  // The trailing space makes this a different value, without which the field would report no
  // change and the list would stay dismissed.
  await type("w ")
  // Wraps from row 0 of 2 to (0 - 1 + 2) % 2 = 1, the second name.
  key("ArrowUp")
  key("Enter")
  expect([options(), namesIn("People to invite")]).toEqual([[], ["Sunniva Wray"]])
  await type("w")
  expect(options()).toEqual(["Idris Wexford"])
  // Three rounds of typing share one roster request.
  expect(controls.requestsTo(/roster/)).toHaveLength(1)
  vi.useRealTimers()

  // The first press is refused, and the second goes through with the same picks.
  controls.addFault({ path: /invitees$/, refuse: { status: 503 } })
  await press("Invite")
  await screen.findByText("Couldn't change access")
  await press("Invite")
  await screen.findByText("Only people invited can open this link")
  expect(screen.getByText("Invited Sunniva Wray").closest("[aria-live=polite]")).not.toBeNull()
  expect(screen.queryByRole("list", { name: "People to invite" })).toBeNull()
  expect([...notes.sharing!.invitees.keys()]).toEqual([SUNNIVA.id])
})

test("a roster search that failed is sent again when its text is typed again", async () => {
  const { backend } = await withNotes()
  backend.controls.addFault({ path: /roster$/, refuse: { status: 503 } })
  const { result } = await renderAppHook(
    () => {
      const [text, setText] = useState("id")
      // Reads the same query as the search, which itself returns only matches, to see when the
      // request has failed.
      return { setText, matches: useRosterSearch(text), failure: useQuery(rosterQuery("id")).error }
    },
    { backend },
  )
  await until(() => result.current.failure !== null)
  // Two separate acts make the text really change; batched together, they would leave "id" as it
  // was.
  act(() => result.current.setText(""))
  act(() => result.current.setText("id"))
  await waitFor(() => expect(result.current.matches).toMatchObject([{ name: IDRIS.name }]))
})

test("a reader sees the author and a change made elsewhere, and can change nothing", async () => {
  const invite: Prepare = ({ world }, notes) => world.library.share(notes, MARA, { inviteeIds: [IDRIS.id] })
  const { controls, notes, world } = await openDialog(invite, IDRIS, MARA)
  await screen.findByRole("button", { name: "Copy link" })
  // An item's text runs together: the initials, the name, the email and the badge.
  expect(namesIn("People with access")).toEqual([`MW${MARA.name}${MARA.email}Author`])
  fireEvent.keyDown(modeButton(), { key: "Enter" })
  expect(modeButton().getAttribute("aria-expanded")).toBe("false")
  // The stream must be requested before the change is made, or the update could be missed.
  await until(() => controls.requestsTo(/events\/stream/).length > 0)
  world.library.share(notes, MARA, { mode: "team" })
  await screen.findByText("Anyone on your team can open this link")
})

test("without the policy the link can still be copied, after a failed read too, and by hand when the clipboard refuses", async () => {
  const [events, write] = [recordAnalytics(), clipboardWrites()]
  const { notes, world } = await openDialog(({ controls }) => {
    // Nine refusals keep the policy unread even if the read is repeated, while the link's single
    // refusal lets the retry succeed.
    controls.addFault({ path: /access$/, refuse: { status: 503 }, times: 9 })
    controls.addFault({ path: /share-link$/, refuse: { status: 503 } })
  })
  await screen.findByText("Couldn't load who has access. Close and reopen to try again.")
  const copy = async () => {
    const button = screen.getByRole<HTMLButtonElement>("button", { name: "Copy private link" })
    await waitFor(() => expect(button.disabled).toBe(false))
    fireEvent.click(button)
  }
  // Three clicks have three outcomes: no link yet, which starts the retry; a link that the
  // clipboard refuses, which shows the field; and a copy that works, which hides it.
  await copy()
  await screen.findByText("Couldn't copy link")
  write.mockRejectedValueOnce(new Error("Denied"))
  await copy()
  const url = `${location.origin}/share/${world.library.links.of(notes).token}`
  expect((await screen.findByRole<HTMLInputElement>("textbox", { name: "Share link" })).value).toBe(url)
  await copy()
  await screen.findByText("Link copied")
  expect(write).toHaveBeenLastCalledWith(url)
  expect(screen.queryByRole("textbox")).toBeNull()
  // The policy was never read, so the tracked mode is the fallback.
  expect(events).toContainEqual(["artifact.link_copied", { mode: "invited" }])
})

test("link activity is polled, and hidden while its read fails", async () => {
  const { backend, notes } = await withNotes()
  const advance = stopClock()
  const { controls, result, world } = await renderAppHook(() => useShareLinkActivity(notes.ref), { backend })
  await until(() => result.current?.opens === 0)
  controls.addFault({ path: /link-activity$/, refuse: { status: 503 } })
  await advance(LINK_ACTIVITY_POLL_MS)
  await until(() => result.current === null)
  // Set to 4 so that the reading after the fault can't be mistaken for the earlier 0.
  world.library.links.of(notes).opens = 4
  await advance(LINK_ACTIVITY_POLL_MS)
  await until(() => result.current !== null)
  expect(result.current?.opens).toBe(4)
})

test("an admin turns a former teammate's link off for good, and the dialog closes when the author is back", async () => {
  const { backend, notes } = await withNotes(IDRIS, MARA)
  const { library, people } = backend.world
  // Shared while the author still has access, which ends on the next line and makes the entry a
  // former teammate's.
  library.share(notes, MARA, { mode: "link" })
  people.endAccess(MARA.id)
  const { rerender } = await renderApp(<ManagedEntriesSection roster={{}} />, { backend })
  await press(/Notes/)
  await screen.findByText("Mara Whitlock is no longer on the team. You can change who has access.")
  // An admin who isn't invited gets no copy button in "link" mode; choosing the team mode below
  // brings it.
  expect(screen.queryByRole("button", { name: /^Copy/ })).toBeNull()
  expect(await openModes()).toContain("Anyone with the link")
  choose("Entire team")
  await screen.findByRole("button", { name: "Copy link" })
  // With the link off, the menu no longer offers it.
  expect(await openModes()).toEqual(["Only people invited", "Entire team"])
  choose("Only people invited")
  await screen.findByText("Nobody can open this link while Mara Whitlock is off the team")

  people.moveToOrganization(MARA.id, IDRIS.organizationId)
  // `roster` is a new object here; the entry then leaves the list, and with it go the selection
  // and the dialog.
  rerender(<ManagedEntriesSection roster={{}} />)
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull())
  expect(screen.queryByText("Shared by former teammates")).toBeNull()
})

test("the managed list retries a later page, and is hidden once its viewer is no admin", async () => {
  const backend = await connectToLocalBackend({ userId: IDRIS.id })
  const { library, people } = backend.world
  // `<=` makes one entry more than a page holds, so there is a second page with a single entry.
  for (let count = 0; count <= LIBRARY_PAGE_SIZE; count++) {
    library.share(library.addArtifact({ ownerId: MARA.id, name: "Notes", text: "" }), MARA, { mode: "team" })
  }
  people.endAccess(MARA.id)
  const { controls, rerender, result } = await renderAppHook(useManagedEntries, { backend, props: {} })
  await until(() => result.current.hasMore)
  controls.addFault({ path: /managed$/, refuse: { status: 503 } })
  act(() => void result.current.loadMore())
  await until(() => result.current.loadMoreFailed)
  act(() => void result.current.loadMore())
  await until(() => !result.current.hasMore)
  expect(result.current.entries).toHaveLength(LIBRARY_PAGE_SIZE + 1)

  people.admins.delete(IDRIS.id)
  // `{}` is a new roster value, after which the viewer, no longer an admin, gets an empty list.
  rerender({})
  await waitFor(() => expect(result.current.entries).toEqual([]))
})
