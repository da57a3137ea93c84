// @vitest-environment happy-dom
import { act, screen } from "@testing-library/react"
import type { ReactNode } from "react"
import { expect, test } from "vitest"
import { ALL_GRANTED_SNAPSHOT } from "#contract/capture/permission-descriptors.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { FixedFlags } from "#testing/flags.tsx"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPage } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import { FlagsContext } from "#web/base/flags/use-feature-flag.ts"
import { recordConsole } from "#testing/page.ts"
import { ThemeProvider, useTheme } from "#web/base/theme.tsx"
import { RecordingUnavailableNotice } from "../notices/recording-unavailable-notice.tsx"
import { CallEndedRelay, endedDesktopCallsAtom } from "./call-ended-relay.ts"
import { DesktopFlagsRelay } from "./desktop-flags-relay.ts"
import { DesktopTelemetryRelay } from "./desktop-telemetry-relay.ts"
import { DesktopThemeRelay } from "./desktop-theme-relay.ts"
import { PermissionTelemetryRelay } from "./permission-telemetry-relay.ts"
import { RecordingConfigRelay } from "./recording-config-relay.ts"

test("the remote recording switch is sent at each change and every 30 s, also after a failure, and its notice shows", async () => {
  const [advance, events] = [stopClock(), recordAnalytics()]
  recordConsole("warn")
  const main = installMainProcess({ "recording-config:set": () => Promise.reject(new Error("busy")) })
  const withSwitch = (isOn: boolean) => {
    const values = isOn ? {} : { desktop_recording_enabled: false, desktop_kill_switch_message: "Back at noon" }
    return (
      <FixedFlags values={values}>
        <RecordingConfigRelay />
        <RecordingUnavailableNotice />
      </FixedFlags>
    )
  }
  const { rerender, unmount } = await renderPage(withSwitch(true))
  await advance(45_000)
  rerender(withSwitch(false))
  expect(screen.getByRole("alert", { name: "Recording unavailable" }).textContent).toContain("Back at noon")
  await advance(29_000)
  rerender(withSwitch(true))
  unmount()
  await advance(60_000)

  const on = { recordingEnabled: true, killSwitchMessage: null }
  const off = { recordingEnabled: false, killSwitchMessage: "Back at noon" }
  expect(main.sentOn("recording-config:set")).toEqual([on, on, off, on])
  expect(events.flat()).toEqual(["desktop.kill_switch.activated", "desktop.kill_switch.deactivated"])
})

test("flags are sent once they have loaded, and again after each reload", async () => {
  const main = installMainProcess()
  const flags = (isLoading: boolean) => {
    const value = { variation: (key: string) => key === "on_call_actions_enabled", isLoading, isOverdue: false }
    return (
      <FlagsContext value={value}>
        <DesktopFlagsRelay />
      </FlagsContext>
    )
  }
  const { rerender } = await renderPage(flags(true))
  for (const isLoading of [false, false, true, false]) rerender(flags(isLoading))
  const sent = { onCallActionsEnabled: true, rawMediaTeamsMeetSetupEnabled: false, captureStartRecoveryEnabled: false }
  expect(main.sentOn("desktop:flags-changed")).toEqual([sent, sent])
})

test("the resolved theme is sent together with the user's choice", async () => {
  const main = installMainProcess()
  const FollowSystem = (): ReactNode => {
    const { setTheme } = useTheme()
    return <button onClick={() => setTheme("system")}>System</button>
  }
  await renderPage(
    <ThemeProvider>
      <DesktopThemeRelay />
      <FollowSystem />
    </ThemeProvider>,
  )
  act(() => screen.getByRole("button").click())
  expect(main.sentOn("desktop:theme-changed")).toEqual([
    { theme: "dark", choice: "dark" },
    { theme: "light", choice: "system" },
  ])
})

test("the last 50 ended calls are kept until sign-out", async () => {
  const main = installMainProcess()
  const { registry, unmount } = await renderPage(<CallEndedRelay />)
  const times = { startedAt: null, endedAt: new Date(0) }
  for (const meetingLink of [...Array.from({ length: 51 }, (_, index) => `link ${index}`), null]) {
    await main.push("call:ended", { meetingLink, reason: "manual_stop", ...times })
  }
  const calls = registry.get(endedDesktopCallsAtom)
  expect([calls.length, calls[0]]).toEqual([
    50,
    { meetingLink: "link 1", sessionId: null, reason: "removed", ...times },
  ])
  unmount()
  expect(registry.get(endedDesktopCallsAtom)).toEqual([])
})

test("an ended call without a link is known by its recording session", async () => {
  const main = installMainProcess()
  const { registry } = await renderPage(<CallEndedRelay />)
  const capture = { id: "c", startedAt: new Date(0), meetingContext: null, serverUnreachable: false }
  await main.push("capture:state-changed", { ...capture, state: "capturing", activeBackendSessionId: "s" })
  await main.push("capture:state-changed", { ...capture, state: "stopped", activeBackendSessionId: null })
  await main.push("call:ended", { meetingLink: null, reason: "manual_stop", startedAt: null, endedAt: new Date(0) })
  expect(registry.get(endedDesktopCallsAtom)).toMatchObject([{ sessionId: "s", reason: "removed" }])
})

test("events from the main process and permission changes are tracked", async () => {
  const events = recordAnalytics()
  const unasked = { ...ALL_GRANTED_SNAPSHOT, microphone: "not_determined", accessibility: "not_determined" }
  const main = installMainProcess({ "permission:get-snapshot": { snapshot: unasked, platform: "darwin" } })
  await renderPage([<PermissionTelemetryRelay key="a" />, <DesktopTelemetryRelay key="b" />])
  const changed = { microphone: "granted", screen_recording: "denied", accessibility: "restricted" }
  await main.push("permission:state-changed", changed)
  await main.push("permission:state-changed", { ...changed, accessibility: "denied" })
  await main.push("instrumentation:track-event", { name: "desktop.tray.settings.clicked", properties: {} })
  expect(events).toEqual([
    ["desktop.permission.granted", { permission_type: "microphone" }],
    ["desktop.permission.revoked", { permission_type: "screen_recording" }],
    ["desktop.permission.denied", { permission_type: "accessibility" }],
    ["desktop.tray.settings.clicked", {}],
  ])
})
