// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { connectWithAllScopes } from "#local/backend/connectors/connector-seed.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { recordTimeouts, stopClock, until } from "#testing/time.ts"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { markDataSourceCompleted } from "#web/connectors/data-sources/completion-marks.ts"
import { dataSourceStatusAtom } from "#web/connectors/data-sources/data-source-status.ts"
import { dataSourceStateKey } from "#web/connectors/data-sources/stored-flow.ts"
import { broadcastOAuthResult } from "#web/connectors/oauth/oauth-relay.ts"
import { installPopup } from "#web/connectors/oauth/popup.fixture.ts"
import { button, buttonLabels, pressWhenEnabled } from "../cards.fixture.ts"
import { askForCards } from "../stored-cards.fixture.tsx"
import { CONNECT_SETTLE_MS } from "./use-connect-attempts.ts"

/**
 * Matches only the end of the path, so that holds and faults on it leave the other data-source
 * requests alone.
 */
const STATUS = /data-sources\/status$/
const hasButton = (name: string) => until(() => screen.queryByRole("button", { name }))
/**
 * The card's own marks for attempts it has started. An empty list means that no attempt is still
 * open.
 */
const startedKeys = () => Object.keys(sessionStorage).filter((key) => key.startsWith("connector-suggestion:started:"))

/** Mara has pressed Connect for Linear, and its consent page is open. */
const connectingLinear = async () => {
  const cards = await askForCards("Connect Linear and Notion")
  // Installed before the press, so that the connect flow opens this popup, whose address the test
  // can read.
  const popup = installPopup()
  const page = await cards.loadPage()
  await pressWhenEnabled("Connect Linear")
  await until(() => popup.location.href)
  // Relayed results must carry the state stored for this flow. Reading it after the popup has an
  // address means that the flow has stored it.
  const state = sessionStorage.getItem(dataSourceStateKey("linear"))!
  return { ...cards, page, relayed: { feature: "data-source", provider: "linear", state } as const }
}

// Both connectors become connected, but the card began only Linear's flow. Notion stands for a
// connection made elsewhere, which must bring neither an outcome nor an event.
test("Only a connection that the card began is credited to it, once, also across a reload", async () => {
  const events = recordAnalytics()
  const { controls, loadPage, world } = await connectingLinear()
  for (const provider of ["linear", "notion"] as const) {
    connectWithAllScopes(world.connectors, MARA, provider)
    markDataSourceCompleted(provider)
  }
  // The page is loaded anew with the attempt still open, so the credit has to come from what was
  // stored before the reload.
  await loadPage()
  await until(() => world.assistant.suggestionOutcomes.size > 0)
  // A further load after the outcome was recorded, to show that it isn't sent again. Waiting for
  // both "Connected" badges makes sure that the card has read the statuses before the requests are
  // counted.
  await loadPage()
  await until(() => screen.queryAllByText("Connected").length === 2)

  const sent = controls.requestsTo(/connector-suggestions/).map(({ body }) => JSON.parse(body))
  expect(sent).toEqual([{ outcome: "connected", provider: "linear" }])
  expect(events[0]).toMatchObject(["connector.suggestion.presented", { connectors: ["notion", "linear"] }])
  expect(events.filter(([name]) => name === "connector.suggestion.connected")).toMatchObject([
    [expect.any(String), { kind: "recommend", connector: "linear" }],
  ])
})

test("An error from the popup ends the attempt", async () => {
  const { relayed } = await connectingLinear()
  broadcastOAuthResult({ ...relayed, error: "access_denied" })
  await hasButton("Connect Linear")
  // The started mark must go as well, or a later connection from elsewhere would be credited to
  // this attempt.
  expect(startedKeys()).toEqual([])
})

test("Another flow's result is ignored, and a success that the status never confirms ends after 15 seconds", async () => {
  const { relayed } = await connectingLinear()
  const advance = stopClock()
  // Recording begins before the broadcasts, so that the timer set in answer to the success is
  // seen.
  const timeouts = recordTimeouts()
  // Has an error but a foreign state. If it were accepted, the attempt would end at once and the
  // button would not read "Connecting…" below.
  broadcastOAuthResult({ ...relayed, state: "another", error: "access_denied" })
  broadcastOAuthResult({ ...relayed, code: "code", issuer: null })
  // The clock may advance only once the settle timer exists, otherwise the 14,999 ms would pass
  // before the wait began.
  await until(() => timeouts.includes(CONNECT_SETTLE_MS))
  await advance(14_999)
  expect(button("Connecting… Linear").disabled).toBe(true)
  await advance(1)
  expect(button("Connect Linear").disabled).toBe(false)
})

test("A connection that can't start says so, and gives the button back", async () => {
  const { controls, loadPage } = await askForCards("Connect Notion")
  installPopup()
  await loadPage()
  // Added after the page has loaded, so that it hits the request that starts the connection.
  controls.addFault({ method: "POST", path: /notion/, refuse: { status: 500 } })
  await pressWhenEnabled("Reconnect Notion")
  await until(() => screen.queryByText("Couldn't connect Notion"))
  // Checks the card's two traces of an attempt: the disabled button and the stored mark.
  expect([button("Reconnect Notion").disabled, startedKeys()]).toEqual([false, []])
})

test("No row is drawn before the statuses are known, and the rows stay when a later read fails", async () => {
  const { controls, loadPage } = await askForCards("Connect Notion")
  // Holds back the status response, which is refused with a 400 once released. The test can thus
  // look at the card first while the statuses are unknown, then after the failure.
  const release = controls.hold({ path: STATUS, refuse: { status: 400 } })
  const { registry } = await loadPage()
  // Without this wait, the empty list of buttons might only mean that the card hadn't asked yet.
  await until(() => controls.requestsTo(STATUS).length === 1)
  expect(buttonLabels()).toEqual([])
  release()
  await pressWhenEnabled("Try again")
  await hasButton("Reconnect Notion")

  controls.addFault({ path: STATUS, refuse: { status: 400 } })
  act(() => invalidateKeys(["data-source-connections"]))
  // Waits for the failed read to reach the atom. Checking the button sooner would pass on the old
  // result and prove nothing.
  await until(() => registry.get(dataSourceStatusAtom)._tag === "Failure")
  expect(button("Reconnect Notion").disabled).toBe(false)
})

// With a host, the stored status decides: the card goes when the action is dismissed and returns
// when it is pending again. The second press must reach the host too, hence two equal calls.
test("Close goes to the host, which may bring the card back; without a host it hides the card", async () => {
  const { loadPage } = await askForCards("Connect Notion")
  const onConnectorSuggestionDismiss = vi.fn<() => void>()
  const { actions, change } = await loadPage({ onConnectorSuggestionDismiss })
  await pressWhenEnabled("Close")
  change({ actions: actions.map((action) => ({ ...action, status: "dismissed" })) })
  expect(buttonLabels()).toEqual([])
  change({ actions })
  fireEvent.click(button("Close"))
  expect(onConnectorSuggestionDismiss.mock.calls).toEqual([[actions[0]], [actions[0]]])

  // Loaded without a handler, so nothing outside the card answers the press and the card has to
  // hide itself.
  await loadPage()
  await pressWhenEnabled("Close")
  expect(buttonLabels()).toEqual([])
})
