// @vitest-environment happy-dom
import { fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import type { LocalBackend } from "#local/backend/server.ts"
import { OSKAR, PRIYA, TEODOR } from "#local/backend/team/individuals.ts"
import { IDRIS } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { renderApp } from "#testing/render-app.tsx"
import { alertText, press, refusal } from "../team.fixture.ts"
import { TeamDiscoveryPage } from "./team-discovery-page.tsx"

const REQUESTS = /team-discovery\/requests$/

const open = async (userId: string, prepare?: (backend: LocalBackend) => unknown) => {
  const backend = await connectToLocalBackend({ userId })
  prepare?.(backend)
  const routes = { "/": <TeamDiscoveryPage landing={{ to: "/home" }} />, "/home": "Home" }
  return renderApp(null, { backend, routes })
}

const chooseTeam = async (name: string) => fireEvent.click(await screen.findByRole("radio", { name }))
const canAsk = () => !screen.getByRole<HTMLButtonElement>("button", { name: /^Ask to join/ }).disabled

test.each([
  ["there are no teams", OSKAR.id, undefined],
  [
    "the read fails",
    PRIYA.id,
    ({ controls }: LocalBackend) => controls.addFault({ path: /teams$/, refuse: { status: 503 } }),
  ],
])("when %s, the page is replaced by the landing", async (_, userId, prepare) => {
  const { address, history } = await open(userId, prepare)
  await waitFor(() => expect(address()).toBe("/home"))
  expect(history.length).toBe(1)
})

test("a user whom an admin has let into the team meanwhile goes on to the landing on return to the window", async () => {
  const { address, world } = await open(TEODOR.id)
  await chooseTeam("Halvorn")
  world.people.moveToOrganization(TEODOR.id, IDRIS.organizationId)
  fireEvent.focus(window)
  await waitFor(() => expect(address()).toBe("/home"))
})

test("a failed request can be repeated, each team keeps its own state, and the user can go on alone", async () => {
  recordConsole("error")
  const events = recordAnalytics()
  const { address, controls, world } = await open(PRIYA.id, ({ world: { team } }) => {
    team.teamIds.add(TEODOR.organizationId)
    team.names.set(TEODOR.organizationId, "Depots")
  })
  await chooseTeam("Halvorn")
  screen.getByText("1 member · run by teodor@halvorn.example")
  controls.addFault({ path: REQUESTS, refuse: { status: 503 } })
  await press("Ask to join Halvorn")
  expect(await alertText()).toBe("We couldn't send your request. Try again.")
  await press("Ask to join Halvorn")
  await screen.findByText("Your request was sent.")
  expect(world.team.joinRequests.all.at(-1)?.requesterUserId).toBe(PRIYA.id)

  await chooseTeam("Depots")
  expect(canAsk()).toBe(true)
  await chooseTeam("Halvorn")
  expect(canAsk()).toBe(false)
  await press("Continue on my own")
  await waitFor(() => expect(address()).toBe("/home"))
  expect(events).toEqual([["team_discovery.shown", { teamCount: 2 }], ["team_discovery.continued_alone"]])
})

test.each([
  [404, "OrganizationNotDiscoverable", /^Halvorn isn't taking requests right now\.$/],
  [429, "JoinRequestRateLimited", /^Too many join requests/],
  [429, "JoinRequestDeclinedRecently", /^You can ask this team again after Mar 5, 3:07\sPM\.$/],
])("a join request refused with %i %s is explained and can't be repeated", async (status, tag, text) => {
  recordConsole("error")
  const { controls } = await open(PRIYA.id)
  controls.addFault(refusal(REQUESTS, status, tag, { askAgainAfter: new Date(2026, 2, 5, 15, 7).toISOString() }))
  await chooseTeam("Halvorn")
  await press("Ask to join Halvorn")
  expect(await alertText()).toMatch(text)
  expect(canAsk()).toBe(false)
})
