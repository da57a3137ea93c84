// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { ALL_GRANTED_SNAPSHOT } from "#contract/capture/permission-descriptors.ts"
import type { PermissionSnapshot, Platform } from "#contract/capture/permissions.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPage } from "#testing/render-app.tsx"
import { OnboardingPermissionsStep } from "./onboarding-permissions-step.tsx"
import { PENDING_PERMISSION_GRANTS_KEY } from "./pending-grants.ts"

const NEW_MAC: PermissionSnapshot = {
  microphone: "not_determined",
  screen_recording: "not_determined",
  accessibility: "not_determined",
}

const show = async (
  platform: Platform,
  snapshot: PermissionSnapshot,
  answers: Readonly<Record<string, unknown>> = {},
) => {
  localStorage.clear()
  const events = recordAnalytics()
  const main = installMainProcess({ "permission:get-snapshot": { snapshot, platform }, ...answers })
  let continued = 0
  const page = await renderPage(<OnboardingPermissionsStep onContinue={() => continued++} />)
  const buttons = () => screen.getAllByRole<HTMLButtonElement>("button").map((one) => one.textContent)
  const press = (name: string) => act(async () => fireEvent.click(screen.getByRole("button", { name })))
  return { ...page, buttons, press, main, events, continued: () => continued }
}

test("macOS permissions are requested in order, and a restart completes them", async () => {
  const { buttons, continued, events, main, press } = await show("darwin", NEW_MAC, {
    "app:relaunch": { status: "recording-active" },
  })
  const pushed = (granted: Partial<PermissionSnapshot>) =>
    main.push("permission:state-changed", { ...NEW_MAC, ...granted })
  const screenButton = () => screen.getByRole("button", { name: "Enable Screen and system audio" })

  await press("Enable Microphone")
  await pushed({ microphone: "granted" })
  expect(screenButton()).toHaveProperty("disabled", true)
  await press("Enable Accessibility")
  await press("Enable Screen and system audio")
  expect(main.sentOn("permission:request")).toEqual([{ permission: "microphone" }, { permission: "screen_recording" }])
  expect(main.sentOn("permission:open-settings")).toEqual([{ permission: "accessibility" }])
  expect(buttons().at(-1)).toBe("Continue")

  await main.push("app:focused")
  await press("Restart Orvo")
  screen.getByText(/recording a meeting right now/)
  expect(buttons().at(-1)).toBe("Continue")
  await main.push("app:focused")
  expect([buttons().at(-1), screen.queryByText(/recording a meeting right now/)]).toEqual(["Restart Orvo", null])

  await pushed(ALL_GRANTED_SNAPSHOT)
  await press("Continue")
  expect(continued()).toBe(1)
  expect(localStorage.getItem(PENDING_PERMISSION_GRANTS_KEY)).toBe(null)
  const granted = (permission_type: string) => ["desktop.onboarding.permission.granted", { permission_type }]
  expect(events).toEqual([
    granted("microphone"),
    ["desktop.restart.cta_shown"],
    ["desktop.restart.cta_clicked"],
    ["desktop.restart.blocked_by_recording", { trigger: "app_relaunch" }],
    granted("screen_recording"),
    granted("accessibility"),
  ])
})

test("on Windows only the microphone is requested, in the system settings", async () => {
  const { buttons, main, press } = await show("win32", { ...ALL_GRANTED_SNAPSHOT, microphone: "not_determined" })
  screen.getByText(/Open Settings for each one and choose Allow\.$/)
  screen.getByText("We couldn't determine this setting. Open Settings to check it.")
  expect(buttons()).toEqual(["Open Settings", "Back", "Continue"])
  await press("Open Settings for Microphone")
  expect(main.sentOn("permission:open-settings")).toEqual([{ permission: "microphone" }])
})

test("a permission granted across a restart is tracked after it", async () => {
  const before = await show("darwin", { ...ALL_GRANTED_SNAPSHOT, screen_recording: "denied" })
  before.unmount()
  const events = recordAnalytics()
  installMainProcess({ "permission:get-snapshot": { snapshot: ALL_GRANTED_SNAPSHOT, platform: "darwin" } })
  await renderPage(<OnboardingPermissionsStep onContinue={() => {}} />)
  expect(events).toEqual([["desktop.onboarding.permission.granted", { permission_type: "screen_recording" }]])
})
