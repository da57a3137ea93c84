// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { Effect } from "effect"
import { describe, expect, onTestFinished, test, vi } from "vitest"
import { decideConsent } from "#local/backend/calendar/consent.fixture.ts"
import { MARA, SUNNIVA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole, setOnWindow } from "#testing/page.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { useMicrosoftApproval } from "./outlook/use-microsoft-approval.ts"
import { googleOAuthStatusQuery } from "./use-calendar-connection-status.ts"
import { useCalendarIntegration } from "./use-calendar-integration.ts"

/** Two views, as on Home: neither may repeat what the other has done. */
const useSubject = () => {
  useCalendarIntegration()
  return { ...useCalendarIntegration(), approval: useMicrosoftApproval() }
}

const start = async (person = SUNNIVA) => {
  const events = recordAnalytics()
  const popup = { closed: false, location: { href: "" }, close: () => void (popup.closed = true) }
  setOnWindow("open", () => popup)
  const assign = vi.spyOn(window.location, "assign").mockImplementation(() => {})
  onTestFinished(() => {
    assign.mockRestore()
    sessionStorage.clear()
  })
  const backend = await connectToLocalBackend({ userId: person.id })
  backend.world.people.byId.set(person.id, person)
  const page = await renderAppHook(useSubject, { backend, flags: { enable_microsoft_connection: true } })
  await until(() => !page.result.current.isLoading)
  return { ...page, events, popup, assign }
}

describe("Google Calendar", () => {
  const consent = async ({ backend, popup, result }: Awaited<ReturnType<typeof start>>) => {
    act(() => result.current.connect())
    await until(() => popup.location.href)
    return decideConsent(backend.origin, popup.location.href, "approve")
  }

  test("connects by a return with this tab's state, once", async () => {
    const page = await start()
    const { code, state } = await consent(page)
    const { controls, events, result } = page
    const complete = result.current.google.completeOAuth

    expect(complete(code, "forged")).toMatchObject({ error: "OAuth state mismatch — possible CSRF attack" })
    expect(complete(code, "another tab's", { isRelayed: true })._tag).toBe("pending")
    expect([complete(code, state)._tag, complete(code, state)._tag]).toEqual(["success", "pending"])
    await until(() => result.current.isConnected)
    expect(result.current.google.completionOutcome).toMatchObject({ kind: "success" })
    expect(events).toEqual([
      ["calendar.oauth.initiated", { integration: "google-calendar" }],
      ["calendar.oauth.completed", { integration: "google-calendar" }],
      ["calendar.connected", { source: "oauth" }],
    ])
    expect(controls.requestsTo(/microsoft/)).toEqual([])
  })

  test("stops connecting when the user comes back from the consent page", async () => {
    const page = await start()
    await consent(page)
    expect(page.result.current.isConnecting).toBe(true)
    act(() => void window.dispatchEvent(new Event("focus")))
    expect(page.result.current.isConnecting).toBe(false)
  })

  test("shows a connection whose answer was lost", async () => {
    const page = await start()
    const { code, state } = await consent(page)
    page.controls.addFault({ path: /oauth\/complete/, drop: "answer" })
    act(() => void page.result.current.google.completeOAuth(code, state))
    await until(() => page.result.current.google.completionOutcome)
    expect(page.result.current.google.completionOutcome).toMatchObject({ kind: "success" })
    await expect.poll(() => page.result.current.isConnected).toBe(true)
  })

  test("disconnects after an exchange that is still running", async () => {
    const page = await start(MARA)
    const { code, state } = await consent(page)
    const answer = page.controls.hold({ method: "POST", path: /oauth\/complete/ })
    act(() => void page.result.current.google.completeOAuth(code, state))
    await until(() => page.controls.requestsTo(/oauth\/complete/).length > 0)
    const disconnected = page.result.current.disconnect()
    await act(() => reloadQuery(page.registry, googleOAuthStatusQuery)) // Gives an early disconnection its time.
    answer()
    await act(() => disconnected)
    await until(() => page.result.current.google.completionOutcome)
    expect(page.world.calendar.providers.has(MARA.id)).toBe(false)
  })

  test("reports a 207 as a failure of live tracking", async () => {
    const page = await start()
    const { code, state } = await consent(page)
    const body = { _tag: "WatchSetupFailed", message: "No watch.", grantedScopes: [] }
    page.controls.addFault({ path: /oauth\/complete/, refuse: { status: 207, body } })
    act(() => void page.result.current.google.completeOAuth(code, state))
    await until(() => page.result.current.google.completionOutcome)
    const outcome = { kind: "failure", watchSetupFailed: true, message: "No watch." }
    expect(page.result.current.google.completionOutcome).toMatchObject(outcome)
  })

  test.each([
    [200, { authUrl: "http://consent.example", state: "s" }, "Unable to start Google sign-in. Please try again."],
    [409, { _tag: "CalendarAlreadyConnected", message: "Taken.", connectedProvider: "x" }, "Taken."],
  ])("a start answered with %i %o closes the popup and says why", async (status, body, text) => {
    const { controls, events, popup, result } = await start()
    controls.addFault({ path: /oauth\/initiate/, refuse: { status, body } })
    act(() => result.current.connect())
    await until(() => result.current.error)
    expect(result.current).toMatchObject({ error: text, isConnecting: false, failedProvider: "google-calendar" })
    expect(popup).toMatchObject({ closed: true, location: { href: "" } })
    expect(events.slice(1)).toEqual([["calendar.oauth.failed", { integration: "google-calendar", reason: "unknown" }]])
  })

  test("a disconnect that fails says so; one that works switches auto-join off", async () => {
    recordConsole("warn")
    const { controls, events, result, world } = await start(MARA)
    world.preferences.of(MARA.id).autoJoin = "all_meetings"
    controls.addFault({ path: /oauth\/disconnect/, refuse: { status: 503 }, times: 2 })
    await act(() => result.current.disconnect())
    expect(result.current.error).toBe("Couldn't disconnect Google Calendar. Please try again.")

    controls.addFault({ path: /oauth\/disconnect/, refuse: { status: 502 } })
    world.calendar.providers.delete(MARA.id) // Only the answer is lost.
    await act(() => result.current.disconnect())
    await until(() => world.preferences.of(MARA.id).autoJoin === "off")
    expect(result.current).toMatchObject({ isConnected: false, error: null })
    expect(events.slice(1)).toEqual([["calendar.disconnected", { source: "user_initiated" }]])
    expect(controls.requestsTo("/api/v1/calendar/sync")).toHaveLength(1)
  })
})

describe("Outlook Calendar", () => {
  const BY_EMAIL = { ...SUNNIVA, providerUserId: "auth0|1" }

  test("is held up by IT approval, then connects and disconnects", async () => {
    const { assign, backend, controls, events, result } = await start(BY_EMAIL)
    const { approval } = result.current
    const consent = async (decision: string) => {
      assign.mockClear()
      act(() => {
        result.current.connect("microsoft-outlook")
        result.current.connect("microsoft-outlook")
      })
      await until(() => assign.mock.calls.length > 0 && !result.current.isConnecting)
      return decideConsent(backend.origin, String(assign.mock.calls[0]![0]), decision)
    }

    const denied = await consent("needs-admin")
    expect(controls.requestsTo(/oauth\/initiate/)).toHaveLength(1)
    await act(() => Effect.runPromise(approval.recordDenial(denied.state, denied.error, denied.description)))
    await until(() => result.current.outlookGuidance.kind === "request_approval")
    await act(() => approval.markApprovalRequested(denied.state))
    await until(() => result.current.outlookGuidance.kind === "waiting")

    const { code, state } = await consent("approve")
    const exchange = Effect.andThen(approval.submitCode(state, code), approval.observeUntilSettled(state))
    expect(await act(() => Effect.runPromise(exchange))).toMatchObject({ phase: "connected", watch: "active" })
    act(() => approval.settleConnected())
    await until(() => result.current.isConnected)
    expect(result.current).toMatchObject({ provider: "microsoft-outlook", outlookGuidance: { kind: "none" } })
    expect(events).toContainEqual(["calendar.oauth.completed", { integration: "microsoft-calendar" }])

    await act(() => result.current.disconnect())
    await until(() => result.current.offered.length === 2)
  })

  test("a disconnection whose answer was lost shows no failure", async () => {
    recordConsole("warn")
    const { controls, result, world } = await start(BY_EMAIL)
    world.calendar.providers.set(SUNNIVA.id, "microsoft-outlook")
    act(() => result.current.refreshStatus())
    await until(() => result.current.isConnected)
    controls.addFault({ path: /oauth\/disconnect/, refuse: { status: 502 } })
    world.calendar.providers.delete(SUNNIVA.id)
    await act(() => result.current.disconnect())
    await until(() => !result.current.isConnected)
    expect(result.current).toMatchObject({ isConnected: false, error: null })
  })

  test("a consent page that isn't https is never opened", async () => {
    const { assign, controls, result, world } = await start(BY_EMAIL)
    const { begin, toWire } = world.calendar.outlookAttempts
    const attempt = toWire(begin({ userId: SUNNIVA.id, returnPath: "/", redirectUri: "" }, location.origin))
    const body = { authUrl: "javascript:alert(1)", attempt }
    controls.addFault({ path: /oauth\/initiate/, refuse: { status: 200, body } })
    act(() => result.current.connect("microsoft-outlook"))
    await until(() => result.current.error)
    expect(result.current.error).toBe("Unable to start Outlook Calendar sign-in. Please try again.")
    expect(assign).not.toHaveBeenCalled()
  })

  test("a refused start shows the backend's words, and goes nowhere", async () => {
    const { assign, events, result, world } = await start(BY_EMAIL)
    world.calendar.providers.set(SUNNIVA.id, "google-calendar")
    act(() => result.current.connect("microsoft-outlook"))
    await until(() => result.current.error)
    expect(result.current.error).toContain("Another calendar")
    expect(events[1]).toEqual([
      "calendar.oauth.failed",
      { integration: "microsoft-calendar", reason: "calendar_refused" },
    ])
    expect(assign).not.toHaveBeenCalled()
  })
})
