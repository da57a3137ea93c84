// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, onTestFinished, test } from "vitest"
import { ALL_GRANTED_SNAPSHOT } from "#contract/capture/permission-descriptors.ts"
import { MARA, SUNNIVA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"
import { DesktopOnboardingGate } from "./desktop-onboarding-gate.tsx"
import { useOnboardingGate } from "./use-onboarding-gate.ts"

const DONE = "2026-01-01T00:00:00.000Z"
const NO_MICROPHONE = { ...ALL_GRANTED_SNAPSHOT, microphone: "denied" }

const mainWith = (snapshot: object) =>
  installMainProcess({ "permission:get-snapshot": { snapshot, platform: "darwin" } })

const showGate = (onboardingCompletedAt: string | null) =>
  renderPageHook(
    function useGate() {
      return { ...useOnboardingGate(onboardingCompletedAt), settingsFailed: useDesktopSettings().unavailable }
    },
    { beside: <DesktopOnboardingGate onboardingCompletedAt={onboardingCompletedAt} /> },
  )

test.each([
  ["a user who has finished", MARA, DONE, ALL_GRANTED_SNAPSHOT, false, false, 1],
  ["a lost permission", MARA, DONE, NO_MICROPHONE, true, true, 0],
  ["no acknowledgement", SUNNIVA, DONE, NO_MICROPHONE, true, false, 0],
  ["no completion", MARA, null, ALL_GRANTED_SNAPSHOT, true, false, 0],
])("the gate with %s", async (_, user, completedAt, snapshot, showOnboarding, permissionsOnly, reports) => {
  await connectToLocalBackend({ userId: user.id })
  const main = mainWith(snapshot)
  const { result } = await showGate(completedAt)
  await until(() => !result.current.isLoading)
  expect(result.current).toMatchObject({ showOnboarding, permissionsOnly })
  expect(main.sentOn("onboarding:completed")).toHaveLength(reports)
})

test("each permission lost later opens the gate again, until it is dismissed", async () => {
  await connectToLocalBackend()
  const main = mainWith(ALL_GRANTED_SNAPSHOT)
  const { result } = await showGate(DONE)
  await until(() => !result.current.isLoading)
  for (let time = 0; time < 2; time++) {
    await main.push("permission:state-changed", NO_MICROPHONE)
    await main.push("permission:state-changed", ALL_GRANTED_SNAPSHOT)
    expect(result.current).toMatchObject({ showOnboarding: true, permissionsOnly: true })
    act(result.current.dismiss)
    expect(result.current.showOnboarding).toBe(false)
  }
})

test("a permission lost during the onboarding is asked for again when the onboarding ends", async () => {
  await connectToLocalBackend({ userId: SUNNIVA.id })
  const main = mainWith(ALL_GRANTED_SNAPSHOT)
  const { result } = await showGate(null)
  await until(() => result.current.showOnboarding)
  await main.push("permission:state-changed", NO_MICROPHONE)
  expect(result.current.permissionsOnly).toBe(false)
  act(result.current.dismiss)
  expect(result.current).toMatchObject({ showOnboarding: true, permissionsOnly: true })
})

test("a gate that is dismissed without a permission stays closed", async () => {
  await connectToLocalBackend()
  mainWith(NO_MICROPHONE)
  const { result } = await showGate(DONE)
  await until(() => result.current.showOnboarding)
  act(result.current.dismiss)
  expect(result.current.showOnboarding).toBe(false)
})

test("a new user waits five seconds at most for the settings before the app shows", async () => {
  const { controls } = await connectToLocalBackend({ userId: SUNNIVA.id })
  onTestFinished(controls.hold({ path: "/api/v1/desktop/settings" }))
  const [, advance] = [mainWith(ALL_GRANTED_SNAPSHOT), stopClock()]
  const { result } = await showGate(null)
  await advance(4999)
  expect(result.current.isAwaited).toBe(true)
  await advance(1)
  expect(result.current.isAwaited).toBe(false)
})

test("settings that couldn't be read are read again, so that detection still begins", async () => {
  const { controls } = await connectToLocalBackend()
  controls.addFault({ path: "/api/v1/desktop/settings", refuse: { status: 503 } })
  const [main, advance] = [mainWith(ALL_GRANTED_SNAPSHOT), stopClock()]
  const { result } = await showGate(DONE)
  await until(() => result.current.settingsFailed)
  expect(main.sentOn("onboarding:completed")).toEqual([])
  await advance(1000)
  await until(() => main.sentOn("onboarding:completed").length === 1)
})
