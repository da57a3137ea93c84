// @vitest-environment happy-dom
import { useSearch } from "@tanstack/react-router"
import { fireEvent, screen } from "@testing-library/react"
import { describe, expect, onTestFinished, test, vi } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole, setOnWindow } from "#testing/page.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import type { MicrosoftConnectAttempt } from "#web/api/calendar/microsoft-oauth.ts"
import { readCallbackParams } from "#web/base/oauth-callback.ts"
import { listenOAuthRelay } from "../oauth/oauth-relay.ts"
import { installPopup, recordNavigations } from "../oauth/popup.fixture.ts"
import { WATCH_SETUP_FAILED_TEXT } from "./calendar-failures.ts"
import { GOOGLE_CALENDAR_INTEGRATION } from "./calendar-integrations.ts"
import { GoogleCallbackPage } from "./google/google-callback-page.tsx"
import { isGoogleFlowPopup, startGoogleFlow } from "./google/google-flow.ts"
import { MicrosoftCallbackPage } from "./outlook/microsoft-callback-page.tsx"
import { MICROSOFT_STATUS_DEFAULT } from "./use-calendar-connection-status.ts"

const GOOGLE = "/auth/google/callback"
const OUTLOOK = "/auth/microsoft/callback"
const SETTINGS = "/settings?tab=connectors&closeTo=home"

const useReturn = () => readCallbackParams(useSearch({ strict: false }))
const Google = () => <GoogleCallbackPage search={useReturn()} />
const Outlook = () => <MicrosoftCallbackPage search={useReturn()} />
const routes = { [GOOGLE]: <Google />, [OUTLOOK]: <Outlook /> }

const open = async (at: string, ...faults: ReadonlyArray<Fault>) => {
  const backend = await connectToLocalBackend()
  const advance = stopClock()
  for (const fault of faults) backend.controls.addFault(fault)
  const posts = (path: RegExp) => backend.controls.requestsTo(path).filter(({ method }) => method === "POST")
  const [navigations] = [recordNavigations(), recordConsole("warn")]
  return { advance, navigations, posts, ...(await renderApp(null, { at, routes, backend })) }
}

const untilShown = (text: string | RegExp) => until(() => screen.queryAllByText(text).length > 0)

test.each([
  [`${GOOGLE}?code=c&state=s|https://evil.test`, "Invalid OAuth callback origin."],
  [`${GOOGLE}?code=c&state=s|orvo://desktop|x`, "Invalid OAuth callback origin."],
  [
    `${GOOGLE}?error=access_denied&state=s|orvo://desktop`,
    "Google access was denied. You can try again from Settings.",
  ],
  [`${GOOGLE}?error=constructor`, "Google OAuth error. Please try again."],
  [`${OUTLOOK}?code=c&state=s|javascript:alert(1)`, "Invalid OAuth callback origin."],
  [`${OUTLOOK}?error=temporarily_unavailable`, "Microsoft is temporarily unavailable. Please try again."],
  [`${OUTLOOK}?error=x&error_description=AADSTS90094`, "Your organization requires IT approval for Outlook Calendar."],
])("%s sends nothing and navigates nowhere", async (at, text) => {
  const { address, navigations, posts } = await open(at)
  await untilShown(text)
  expect([posts(/oauth/), navigations, address().split("?")[0]]).toEqual([[], [], at.split("?")[0]])
})

test.each([
  [GOOGLE, { code: "c" }],
  [OUTLOOK, { error: "access_denied" }],
])("%s hands the desktop app its whole query", async (path, answer) => {
  const query = new URLSearchParams({ ...answer, state: "s|orvo://desktop", scope: "x" })
  const { navigations } = await open(`${path}?${query}`)
  await untilShown(/back to the Orvo app/)
  expect(navigations).toEqual([`orvo:/${path}?${query}`])
})

describe("Google", () => {
  /** Starts a flow in this tab, and returns from it with the exchange answered as given. */
  const returnWith = async (refuse: NonNullable<Fault["refuse"]>, forgedState?: string) => {
    const popup = installPopup()
    const page = await open("/home", { method: "POST", path: /oauth\/complete/, refuse })
    page.backend.world.calendar.providers.clear()
    await startGoogleFlow(page.registry, GOOGLE_CALENDAR_INTEGRATION)
    const state = forgedState ?? new URL(popup.location.href).searchParams.get("state")!
    await page.goTo(`${GOOGLE}?${new URLSearchParams({ code: "c", state })}`)
    return page
  }
  const taken = { _tag: "CalendarAlreadyConnected", message: "Outlook is.", connectedProvider: "microsoft-outlook" }

  test.each([
    [{ status: 409, body: taken }, undefined, "Outlook is.", 1],
    [{ status: 500 }, undefined, "Failed to connect Google account.", 1],
    [{ status: 500 }, "forged", "OAuth state mismatch — possible CSRF attack", 0],
  ])("the exchange's answer %j for the state %s shows %s", async (answer, state, text, exchanges) => {
    const { posts } = await returnWith(answer, state)
    await untilShown(text)
    expect(posts(/complete/)).toHaveLength(exchanges)
  })

  test("a connection without live tracking says so and still leads back", async () => {
    const body = { _tag: "WatchSetupFailed", message: "No watch.", grantedScopes: [] }
    const { address } = await returnWith({ status: 207, body })
    await untilShown(WATCH_SETUP_FAILED_TEXT)
    await until(() => !address().startsWith(GOOGLE))
    expect(address()).toBe(location.pathname)
  })

  test("a return without a stored flow is relayed, and its wait ends", async () => {
    const heard: Array<unknown> = []
    onTestFinished(listenOAuthRelay((message) => heard.push(message)))
    const { advance, posts } = await open(`${GOOGLE}?code=c&state=s`)
    await until(() => heard.length > 0)
    await advance(30_000)
    await untilShown("This is taking longer than expected. You can retry from Settings.")
    expect([heard, posts(/complete/)]).toEqual([[{ feature: "google", code: "c", state: "s" }], []])
  })

  test("a popup inherits no abandoned flow with this tab's storage", async () => {
    const popup = installPopup()
    const { registry } = await open("/home")
    const atOpening: Array<boolean> = []
    await startGoogleFlow(registry, GOOGLE_CALENDAR_INTEGRATION)
    setOnWindow("open", () => (atOpening.push(isGoogleFlowPopup()), popup))
    await startGoogleFlow(registry, GOOGLE_CALENDAR_INTEGRATION)
    expect([atOpening, isGoogleFlowPopup()]).toEqual([[true], false])
  })
})

describe("Outlook", () => {
  const time = "2026-03-05T10:00:00Z"
  const attempt = (progress: Partial<MicrosoftConnectAttempt>) => ({
    ...{ state: "s", returnPath: "/threads/7", expiresAt: time, serverNow: time },
    ...{ settlesBy: null, watch: null, failure: null, denial: null, ...progress },
  })
  const observed = (progress: Partial<MicrosoftConnectAttempt>, times = 1): Fault => ({
    method: "POST",
    path: /observe/,
    times,
    refuse: { status: 200, body: attempt(progress) },
  })
  const CONNECTED = observed({ phase: "connected", watch: "active" })

  test.each([
    ["a connection", [CONNECTED], "/threads/7"],
    ["a foreign return path", [observed({ phase: "connected", watch: "active", returnPath: "//evil.test" })], SETTINGS],
    ["a cancelled exchange", [observed({ phase: "failed", failure: { reason: "cancelled", message: "" } })], SETTINGS],
    ["a superseded attempt", [observed({ phase: "superseded" })], SETTINGS],
    ["an unknown attempt", [], SETTINGS],
  ])("a code is sent once, and after %s the page leaves", async (_, faults, target) => {
    const { address, history, posts } = await open(`${OUTLOOK}?code=c&state=s`, ...faults)
    await until(() => address() === target)
    expect([posts(/complete/).length, history.length]).toEqual([1, 1])
  })

  test.each<[Partial<MicrosoftConnectAttempt>, string]>([
    [{ phase: "connected", watch: "failed" }, WATCH_SETUP_FAILED_TEXT],
    [{ phase: "failed", failure: { reason: "exchange_rejected", message: "Refused." } }, "Refused."],
    [{ phase: "failed" }, "Couldn't connect Outlook Calendar. Please try again."],
    [{ phase: "denied" }, "Outlook Calendar sign-in didn't finish. Please try again."],
    [{ phase: "denied", denial: { kind: "admin_required", approvalRequested: false } }, "Continue"],
  ])("an attempt that ends as %j shows %s", async (progress, text) => {
    await open(`${OUTLOOK}?state=s`, observed(progress))
    await expect(untilShown(text)).resolves.toBeUndefined()
  })

  test.each([
    ["exchanging", "/threads/7"],
    ["pending", SETTINGS],
  ] as const)("without a query, an attempt that is %s leads to %s", async (phase, target) => {
    const body = { ...MICROSOFT_STATUS_DEFAULT, attempt: attempt({ phase }) }
    const status = { method: "GET", path: /microsoft\/oauth\/status/, times: 9, refuse: { status: 200, body } }
    const { address } = await open(OUTLOOK, status, CONNECTED)
    await until(() => !address().startsWith(OUTLOOK))
    expect(address()).toBe(target)
  })

  test("a refusal with a long description is recorded, with its beginning", async () => {
    const denied = attempt({ phase: "denied", denial: { kind: "admin_required", approvalRequested: false } })
    const query = new URLSearchParams({ state: "s", error: "access_denied", error_description: "x".repeat(1100) })
    const { posts } = await open(`${OUTLOOK}?${query}`, {
      method: "POST",
      path: /denial/,
      refuse: { status: 200, body: denied },
    })
    await untilShown("Continue")
    expect(posts(/denial/).map(({ body }) => JSON.parse(body).errorDescription.length)).toEqual([1024])
  })

  test("an unreachable backend is asked again on Retry", async () => {
    const down = { method: "POST", path: /observe/, times: 5, refuse: { status: 503 } }
    const { address } = await open(`${OUTLOOK}?state=s`, down, CONNECTED)
    await until(() => (void vi.advanceTimersByTime(10), screen.queryByText("Retry")))
    fireEvent.click(screen.getByText("Retry"))
    await until(() => address() === "/threads/7")
    expect(screen.queryByText("Connection failed")).toBeNull()
  })

  test("the page stops observing when the user leaves it", async () => {
    const { advance, goTo, posts } = await open(`${OUTLOOK}?state=s`, observed({ phase: "exchanging" }, 9))
    await until(() => (void vi.advanceTimersByTime(10), posts(/observe/).length === 2))
    const fetches = vi.spyOn(globalThis, "fetch")
    onTestFinished(() => fetches.mockRestore())
    await goTo("/home")
    await advance(60_000)
    expect(fetches).not.toHaveBeenCalled()
  })
})
