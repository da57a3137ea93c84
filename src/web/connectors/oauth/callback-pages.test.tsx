// @vitest-environment happy-dom
import { useParams, useSearch } from "@tanstack/react-router"
import { screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { connectWithAllScopes } from "#local/backend/connectors/connector-seed.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { type AppOptions, renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { readCallbackParams } from "#web/base/oauth-callback.ts"
import { settingsModalAtom } from "#web/settings/settings-modal-state.ts"
import { chatFlow } from "../chat/install/chat-flow.ts"
import { ChatCallbackPage } from "../chat/install/chat-callback-page.tsx"
import { DataSourceCallbackRoute } from "../data-sources/data-source-callback-page.tsx"
import { storeFlow } from "../data-sources/stored-flow.ts"
import { listenOAuthRelay } from "./oauth-relay.ts"
import { recordNavigations } from "./popup.fixture.ts"

/**
 * With strict off, the search is read from whichever route matched, so one helper serves both
 * callback pages.
 */
const useReturn = () => readCallbackParams(useSearch({ strict: false }))
const DataSource = () => (
  <DataSourceCallbackRoute provider={useParams({ strict: false }).provider!} search={useReturn()} />
)
const Chat = () => <ChatCallbackPage search={useReturn()} />
const routes = { "/auth/data-sources/$provider/callback": <DataSource />, "/auth/chat/callback": <Chat /> }

/**
 * Builds a state in the form that carries an origin: any first part, the separator, then the
 * origin in base64url.
 */
const from = (origin: string) => `id:${Buffer.from(origin).toString("base64url")}`
const LINEAR = "/auth/data-sources/linear/callback"
const CHAT = "/auth/chat/callback"
const NOT_COMPLETED = "The connection could not be completed. Please try again."
const UNVERIFIED = "Connection could not be verified. Please start again from Settings."

/** This tab has started a Linear connection and a Slack install, both with the state "mine". */
const open = async (at: string, options: AppOptions = {}) => {
  // The verifier has 43 characters, the shortest length PKCE permits. The return path is where a
  // successful exchange has to lead, which the test of the slow exchange checks.
  storeFlow("linear", { state: "mine", codeVerifier: "v".repeat(43), returnPath: "/threads/7?tab=sources" })
  chatFlow.provider.write("slack")
  chatFlow.state.write("mine")
  // Without this, a flow stored here would still be found by the next test.
  onTestFinished(() => sessionStorage.clear())
  // Both recorders start before the render, so that whatever the page does while mounting is
  // caught too.
  const [navigations, warnings] = [recordNavigations(), recordConsole("warn")]
  return { navigations, warnings, ...(await renderApp(null, { at, routes, ...options })) }
}

// The rows cover a foreign or scripted origin inside the state, a state that differs from the
// stored "mine", a consent flag on an ordinary flow, a missing code, provider errors and a
// malformed provider name. The error "constructor" is a name that plain objects inherit, so it
// checks that the message lookup isn't fooled by it.
test.each([
  [`${LINEAR}?code=c&state=${from("https://evil.test")}`, NOT_COMPLETED],
  [`${LINEAR}?code=c&state=forged`, UNVERIFIED],
  [`${LINEAR}?code=c&state=mine&admin_consent=True`, NOT_COMPLETED],
  [`${LINEAR}?state=mine`, NOT_COMPLETED],
  [`${LINEAR}?error=temporarily_unavailable`, "The provider is temporarily unavailable. Please try again."],
  [`${LINEAR}?error=constructor`, NOT_COMPLETED],
  ["/auth/data-sources/Not_A_Slug/callback?code=c&state=mine", "Unsupported data source."],
  ["/auth/data-sources/teams/callback?error=access_denied&state=mine", "Approval needed"],
  [`${CHAT}?code=c&state=${from("javascript:alert(1)")}`, NOT_COMPLETED],
  [`${CHAT}?code=c&state=forged`, UNVERIFIED],
  [`${CHAT}?state=mine`, "Missing authorization code in callback."],
  [`${CHAT}?error=access_denied`, "Authorization was denied (access_denied)."],
])("%s completes nothing and navigates nowhere", async (at, text) => {
  const { address, controls, navigations } = await open(at)
  await screen.findByText(text)
  // The query is cut from both addresses before they are compared, so only a change of path counts
  // as navigating. The list of recorded navigations covers departures from the page itself.
  expect([controls.requestsTo(/complete/), navigations, address().split("?")[0]]).toEqual([[], [], at.split("?")[0]])
})

// Both returns carry an issuer and a tenant. The tenant is dropped from both links, while the
// issuer survives only for the data source. The chat link also gains the provider's name in its
// path.
test.each([
  [LINEAR, "orvo://auth/data-sources/linear/callback", "&iss=i"],
  [CHAT, "orvo://auth/chat/slack/callback", ""],
])("%s hands the desktop app its own return, and no other parameter", async (path, link, issuer) => {
  const state = from("orvo://desktop")
  const { navigations } = await open(`${path}?code=c&state=${state}&iss=i&tenant=t`)
  await screen.findByText(/back to the Orvo app/)
  // The query is built with URLSearchParams because the colon in the state must appear encoded, as
  // in "id%3A".
  expect(navigations).toEqual([`${link}?${new URLSearchParams({ code: "c", state })}${issuer}`])
})

// The tab has flows for Linear and Slack only, so the return for "clay" finds none. Its parameters
// go out over the relay, where the listener stands in for another window, and the page then leaves
// for the settings.
test("a return without a stored flow is relayed before the page gives up", async () => {
  const heard = vi.fn<(message: unknown) => void>()
  onTestFinished(listenOAuthRelay(heard))
  const { address } = await open("/auth/data-sources/clay/callback?code=c&state=s")
  await expect.poll(address).toBe("/settings?tab=connectors&closeTo=home")
  // The return had no issuer, and the message says so with an explicit null.
  await expect
    .poll(() => heard.mock.calls)
    .toEqual([[{ feature: "data-source", provider: "clay", code: "c", state: "s", issuer: null }]])
})

test("the approval page gives way to the settings once the connection is made", async () => {
  const { address, world } = await open("/auth/data-sources/teams/callback?error=access_denied&state=mine")
  await screen.findByText("Approval needed")
  connectWithAllScopes(world.connectors, MARA, "teams")
  // The line above changes only the backend. Invalidating the key makes the page read the
  // connections again and notice the new one.
  invalidateKeys(["data-source-connections"])
  await expect.poll(address).toBe("/settings?tab=connectors&closeTo=home")
})

test("a slow exchange says so over no open dialog, and its late success still leads back", async () => {
  const backend = await connectToLocalBackend()
  const advance = stopClock()
  // Despite the name of the field, this is a success with status 200, held back for 40 seconds.
  backend.controls.addFault({
    path: /connect\/complete/,
    delayMs: 40_000,
    refuse: { status: 200, body: { grantedScopes: [] } },
  })
  const { address, controls, goTo, registry } = await open("/home", { backend })
  // The dialog is opened before the return, so that the check further down proves the page closed
  // it and the message isn't covered.
  registry.set(settingsModalAtom, { open: true })
  await goTo(`${LINEAR}?code=c&state=mine`)
  // The clock may move only once the request has been sent, or the delay would not yet be running.
  // The steps of 30 and 10 seconds then add up to its 40.
  await until(() => controls.requestsTo(/connect\/complete/).some(({ method }) => method === "POST"))
  await advance(30_000)
  await until(() => screen.queryByText("This is taking longer than expected. You can retry from Settings."))
  expect(registry.get(settingsModalAtom).open).toBe(false)
  await advance(10_000)
  await until(() => address() === "/threads/7?tab=sources")
})

test("an admin's decision is reported once, and a refused report is tracked but not shown", async () => {
  const events = recordAnalytics()
  const { controls } = await open(
    "/auth/data-sources/unlisted/callback?admin_consent=True&tenant=T&state=orgapproval-v1.x",
  )
  // The page shows the positive outcome although the backend refuses the report; the refusal is
  // visible only in the analytics event.
  await screen.findByText(/Team members can now connect this data source/)
  await expect.poll(() => events).toMatchObject([["app.api.unexpected_failure", { failureBucket: "client_error" }]])
  const reports = controls.requestsTo(/org-approval\/outcome/).filter(({ method }) => method === "POST")
  // A single entry proves that the report was sent once. The undefined header shows that it
  // carries no authorization, only the state and the admin's answer.
  expect(reports.map(({ body, headers }) => [JSON.parse(body), headers["authorization"]])).toEqual([
    [{ state: "orgapproval-v1.x", adminConsent: "True", tenant: "T" }, undefined],
  ])
})

// Unlike the Teams return that shows "Approval needed", this one has a tenant and no state. The
// error and its description are kept in the new address, and the tenant is dropped.
test("a Microsoft admin's refusal goes to the provider's own page", async () => {
  const { address } = await open("/auth/data-sources/teams/callback?error=access_denied&error_description=No&tenant=T")
  await expect.poll(address).toBe("/auth/data-sources/teams/approval-error?error=access_denied&error_description=No")
})
