// @vitest-environment happy-dom
import { useAtomMount } from "@effect/atom-react"
import { act } from "@testing-library/react"
import { describe, expect, test } from "vitest"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { authErrorAtom } from "#web/account/auth-actions.ts"
import { currentUserAtom, reloadCurrentUser } from "#web/account/current-user.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { isMicrosoftCalendarImportOwed, markMicrosoftCalendarImportOwed } from "#web/base/auth/calendar-consent.ts"
import { recordConsole } from "#testing/page.ts"
import { useAppAuthenticatedTelemetry } from "./use-app-authenticated-telemetry.ts"
import { AUTH_DIAGNOSTIC_ERROR_COPY, useAuthDiagnosticsRelay } from "./use-auth-diagnostics-relay.ts"
import { useDesktopLaunchTelemetry } from "./use-desktop-launch-telemetry.ts"
import { useSessionStateRelay } from "./use-session-state-relay.ts"

const CHANGED = "auth:session-state-changed"
const SNAPSHOT = "auth:session-state-get"
const SIGNED_IN = { status: "authenticated" }
const SIGNED_OUT = { status: "unauthenticated" }

describe("the session relay", () => {
  const start = async (address: string, snapshot: object = SIGNED_IN) => {
    const { controls } = await connectToLocalBackend()
    const main = installMainProcess({ [SNAPSHOT]: snapshot })
    const { history } = await renderPageHook(
      function usePage() {
        useAtomMount(currentUserAtom)
        useSessionStateRelay()
      },
      { at: address },
    )
    const userReads = () => controls.requestsTo("/api/v1/auth/me").length
    await until(userReads)
    return { main, history, userReads }
  }

  test.each([
    [{ ...SIGNED_IN, returnTo: "/threads/a?tab=notes#end" }, "/threads/a?tab=notes#end"],
    [{ ...SIGNED_IN, returnTo: "//evil.example" }, "/"],
    [SIGNED_IN, "/"],
    [SIGNED_OUT, "/login"],
    [{ kind: "organization_changed", toOrganizationId: "o", at: "now" }, "/login"],
  ])("reads the user again at %o, and is then at %s", async (push, address) => {
    const { main, history, userReads } = await start("/login")
    await main.push(CHANGED, push)
    await until(() => userReads() === 2)
    expect(history.location.href).toBe(address)
  })

  test("an Outlook import is owed from the sign-in that asked for it until the sign-out", async () => {
    const { main } = await start("/login")
    await main.push(CHANGED, { ...SIGNED_IN, calendarRequested: "microsoft" })
    expect(isMicrosoftCalendarImportOwed()).toBe(true)
    await main.push(CHANGED, SIGNED_OUT)
    expect(isMicrosoftCalendarImportOwed()).toBe(false)
  })

  test.each([
    [{ ...SIGNED_IN, returnTo: "/threads/a" }, "/threads/a"],
    [SIGNED_IN, "/login"],
    [{ ...SIGNED_OUT, authErrorPath: "/auth/callback?error=denied" }, "/auth/callback?error=denied"],
    [{ ...SIGNED_OUT, authErrorPath: "/\t/evil.example" }, "/login"],
  ])("the snapshot %o leads to %s", async (snapshot, address) => {
    expect((await start("/login", snapshot)).history.location.href).toBe(address)
  })

  test("the call panel only reads the user again", async () => {
    markMicrosoftCalendarImportOwed()
    const { main, history, userReads } = await start("/panel/a", SIGNED_OUT)
    await main.push(CHANGED, SIGNED_IN)
    await until(() => userReads() === 2)
    expect([history.location.href, isMicrosoftCalendarImportOwed(), main.sentOn(SNAPSHOT)]).toEqual([
      "/panel/a",
      true,
      [],
    ])
  })
})

test("sign-in diagnostics are tracked, and set and clear the error text", async () => {
  const [events, warnings, main] = [recordAnalytics(), recordConsole("warn"), installMainProcess()]
  const { registry } = await renderPageHook(useAuthDiagnosticsRelay)
  const errorAfter = async (diagnostic: object) => {
    await main.push("auth:diagnostic", diagnostic)
    return registry.get(authErrorAtom)
  }
  const text = AUTH_DIAGNOSTIC_ERROR_COPY.exchange_failed

  expect(await errorAfter({ stage: "callback_rejected", reason: "replay_after_authenticated" })).toBeNull()
  expect(await errorAfter({ stage: "exchange_failed", httpStatus: 502 })).toBe(text)
  expect(await errorAfter({ stage: "callback_received" })).toBe(text)
  expect(await errorAfter({ stage: "unheard_of" })).toBe(text)
  expect(await errorAfter({ stage: "exchange_succeeded", provider: "google" })).toBeNull()
  expect(events).toEqual([
    ["auth.desktop.callback.rejected", { reason: "replay_after_authenticated" }],
    [
      "auth.desktop.exchange.failed",
      { reason: null, elapsed_ms: null, cause: null, error_code: null, http_status: 502, provider: null },
    ],
    ["auth.desktop.callback.received"],
    ["auth.desktop.exchange.succeeded", { elapsed_ms: null, provider: "google" }],
  ])
  expect(warnings).toHaveLength(1)
})

test("only the first user after a code exchange counts as a sign-in", async () => {
  await connectToLocalBackend()
  const [events, main] = [recordAnalytics(), installMainProcess()]
  const { registry } = await renderPageHook(useAppAuthenticatedTelemetry)
  const readUser = () => act(() => reloadCurrentUser(registry))
  await readUser()
  expect(events).toEqual([])
  await main.push("auth:diagnostic", { stage: "exchange_succeeded" })
  await readUser()
  await readUser()
  expect(events).toEqual([["desktop.app.authenticated", { provider: "google" }]])
})

test("only the first launch counts as an install", async () => {
  const events = recordAnalytics()
  installMainProcess()
  await renderPageHook(useDesktopLaunchTelemetry)
  await renderPageHook(useDesktopLaunchTelemetry)
  expect(events.flat()).toEqual(["desktop.app.installed", "desktop.main.window.opened", "desktop.main.window.opened"])
})
