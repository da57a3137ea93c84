// @vitest-environment happy-dom
import { screen, waitFor } from "@testing-library/react"
import { afterEach, expect, test } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import type { Person } from "#local/backend/people/people-store.ts"
import { OSKAR, PRIYA } from "#local/backend/team/individuals.ts"
import { IDRIS, MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { renderApp } from "#testing/render-app.tsx"
import { readPendingInviteToken } from "#web/account/pending-invite-token.ts"
import { readMergeRun, storeMergeRun } from "../merge-run/stored-merge-run.ts"
import { alertText, press, refusal } from "../team.fixture.ts"
import { InviteEntryPage } from "./invitation-preview-page.tsx"
import {
  hasFreshPendingAccept,
  PENDING_ACCEPT_MAX_AGE_MS,
  storePendingInviteAccept,
  storePendingInviteToken,
} from "./pending-invite.ts"

afterEach(() => sessionStorage.clear())

const PREVIEW = /by-token/
const ACCEPT = /acceptance$/
const QUESTION = "Accept the invitation to Halvorn?"

/** The invitee is signed in and back at "/invite", with the token in the tab's storage. */
const invite = async ({ email, id }: Person) => {
  const backend = await connectToLocalBackend({ userId: id })
  const invitation = backend.world.team.invitations.send(IDRIS, email)
  storePendingInviteToken(invitation.token)
  const show = (...faults: Array<Fault>) => {
    for (const fault of faults) backend.controls.addFault(fault)
    return renderApp(<InviteEntryPage />, { backend })
  }
  return { ...backend, invitation, token: invitation.token, show }
}

const heading = (name: string) => screen.findByRole("heading", { name })

const pressAccept = async () => {
  await waitFor(() =>
    expect(screen.getByRole("button", { name: "Accept invitation" })).toHaveProperty("disabled", false),
  )
  await press("Accept invitation")
}

test.each([
  [{ state: "accepted" }, "This link has already been used", true],
  [{ state: "declined" }, "This invitation was declined", false],
  [{ state: "revoked" }, "This invitation is no longer active", false],
  [{ expiresAt: 0 }, "This invitation has expired", false],
  [{ token: "another" }, "This invitation link isn't valid", false],
])("an invitation with %j reads %j; its token is kept: %s", async (change, text, isKept) => {
  recordConsole("log")
  const { invitation, show } = await invite(OSKAR)
  Object.assign(invitation, change)
  await show()
  await heading(text)
  await waitFor(() => expect(readPendingInviteToken() !== null).toBe(isKept))
})

test("the link of an accepted invitation leads a signed-in user on to the app", async () => {
  const { invitation, show } = await invite(MARA)
  invitation.state = "accepted"
  await show()
  expect((await screen.findByRole("link", { name: "Open Orvo" })).getAttribute("href")).toBe("/")
})

test("somebody else than the invited person can leave the invitation for the app", async () => {
  const { invitation, show } = await invite(OSKAR)
  Object.assign(invitation, { email: "another@example.com" })
  await show()
  const link = await screen.findByRole("link", { name: "Back to Orvo" })
  link.addEventListener("click", (event) => event.preventDefault())
  link.click()
  expect(readPendingInviteToken()).toBeNull()
})

test("without a stored token the link is asked for again", async () => {
  await renderApp(<InviteEntryPage />)
  expect((await screen.findByRole("heading")).textContent).toBe("Open your invitation link again")
})

test("a failed preview and a failed check can be retried, and neither logs the token", async () => {
  const logged = [recordConsole("log"), recordConsole("warn"), recordConsole("error")]
  const { show, token } = await invite(OSKAR)
  await show({ path: PREVIEW, refuse: { status: 502 } }, { path: /resolution$/, refuse: { status: 502 } })
  await heading("We couldn't load this invitation")
  await press("Try again")
  await heading("We couldn't check this invitation")
  await press("Try again")
  await screen.findByText("Everything you've built comes with you.")
  expect(JSON.stringify(logged)).toContain("invitation_preview_unavailable")
  expect(JSON.stringify(logged)).not.toContain(token)
})

test("a member is told so, and their pending accept is dropped", async () => {
  const { show, token } = await invite(MARA)
  storePendingInviteAccept(token)
  await show()
  await heading("You're already on Halvorn.")
  await waitFor(() => expect(hasFreshPendingAccept(token)).toBe(false))
})

test.each([
  ["older than half an hour", OSKAR, -PENDING_ACCEPT_MAX_AGE_MS - 1],
  ["from the future", OSKAR, 60_000],
  ["of somebody who hasn't accepted the terms", PRIYA, 0],
])("a pending accept %s is not carried out", async (_, person, offset) => {
  const { controls, show, token } = await invite(person)
  storePendingInviteAccept(token, Date.now() + offset)
  await show()
  await heading(QUESTION)
  await waitFor(() => expect(hasFreshPendingAccept(token)).toBe(false))
  expect(controls.requestsTo(ACCEPT)).toEqual([])
})

test("when the terms status can't be read, Accept says so and reads it again", async () => {
  const { show } = await invite(OSKAR)
  await show({ path: /terms\/status$/, refuse: { status: 200 } }) // Without the fields, which isn't tried again by itself.
  await pressAccept()
  expect(await alertText()).toBe("Couldn't check your terms acceptance. Try again.")
  await pressAccept()
  await heading("You're on Halvorn.")
})

const IDS = { invitationId: "", organizationId: "", userId: "" }

test.each([
  [409, "AlreadyOnAnotherTeam", {}, "You're already on another team. Nothing about your account changed."],
  [409, "InvitationAlreadyResolved", { status: "expired" }, "Couldn't accept the invitation. Try again."],
  [409, "InvitationAlreadyResolved", { status: "revoked" }, "This invitation is no longer active"],
  [410, "InvitationExpired", {}, "This invitation has expired"],
  [429, "InvitationRateLimitExceeded", {}, "Too many attempts. Wait a minute, then accept again."],
])("an accept refused with %i %s %j reads %j", async (status, tag, fields, text) => {
  const { show } = await invite(OSKAR)
  await show(refusal(ACCEPT, status, tag, { ...IDS, ...fields }))
  await pressAccept()
  expect(await screen.findByText(text)).toBeDefined()
})

test("an invitee whose accept was carried out, but not answered, learns at the next try that they are on the team", async () => {
  const { invitation, show } = await invite(OSKAR)
  await show({ path: ACCEPT, refuse: { status: 502 } })
  await pressAccept()
  expect(await alertText()).toBe("Couldn't accept the invitation. Try again.")
  invitation.state = "accepted"
  await pressAccept()
  await heading("You're already on Halvorn.")
})

test("a refused merge can be tried again, and its run is then stored for the link", async () => {
  const { show, token } = await invite(OSKAR)
  await show(refusal(ACCEPT, 409, "MergeRefused", { reason: "ActiveRecordingSession" }))
  await pressAccept()
  await heading("Setting up didn't finish")
  await press("Try again")
  await screen.findByText(/are on their way/)
  expect(readMergeRun(token)).not.toBeNull()
})

test("declining asks first, and can be repeated after a failure", async () => {
  const { invitation, show } = await invite(OSKAR)
  await show({ path: /decline$/, refuse: { status: 503 } })
  await press("Decline")
  await press("Decline invitation")
  expect(await alertText()).toBe("Couldn't decline the invitation. Try again.")
  await press("Decline")
  await press("Decline invitation")
  const declined = await heading("This invitation was declined")
  expect(invitation.state).toBe("declined")
  await waitFor(() => expect(document.activeElement).toBe(declined))
})

test.each([
  [true, "Setting up didn't finish"],
  [false, "This link has already been used"],
])("an accepted link finds the stuck merge run that was stored for it: %s", async (isOwn, text) => {
  const { controls, invitation, show, token, world } = await invite(MARA)
  const run = world.team.mergeRuns.start(MARA.id, MARA.organizationId, [{ name: "moving", run: () => {} }])
  world.team.mergeRuns.controls.nextFailure = "Timed out."
  world.team.mergeRuns.advance(run)
  invitation.state = "accepted"
  storeMergeRun(isOwn ? token : "another", run.id)
  await show()
  await heading(text)
  expect(controls.requestsTo(/merge-runs/).length > 0).toBe(isOwn)
})
