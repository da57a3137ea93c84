// @vitest-environment happy-dom
import { act, screen, waitFor } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { OrganizationId } from "#contract/common/identifiers.ts"
import { MARA } from "#local/backend/world.ts"
import { renderPage } from "#testing/render-app.tsx"
import { currentUserAtom, reloadCurrentUser } from "#web/account/current-user.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag, useFlagsSettled } from "#web/base/flags/use-feature-flag.ts"
import { configurePage } from "#testing/page.ts"
import { FeatureFlagProvider } from "./feature-flag-provider.tsx"
import type { OpenFlagClient } from "./flag-client.ts"
import { flagTargetOf } from "./flag-target.ts"

const Probe = () => {
  const isOn = useFeatureFlag(FEATURE_FLAGS.ENABLE_AUTOMATIONS)
  return <output>{`${useFlagsSettled() ? "settled" : "waiting"}, ${isOn ? "on" : "off"}`}</output>
}
const shown = () => screen.getByRole("status").textContent

const setUp = async (clientKey: string) => {
  configurePage({ HARNESS_FF_CLIENT_SDK_KEY: clientKey })
  const { world } = await connectToLocalBackend()
  const close = vi.fn<() => void>()
  const openClient = vi.fn<OpenFlagClient>(() => close)
  const { registry } = await renderPage(null, {
    at: "/",
    routes: {
      "/": (
        <FeatureFlagProvider openClient={openClient}>
          <Probe />
        </FeatureFlagProvider>
      ),
    },
  })
  await waitFor(() => expect(registry.get(currentUserAtom)._tag).toBe("Success"))
  const reloadUser = () => act(() => reloadCurrentUser(registry))
  return { close, openClient, reloadUser, world, listener: () => openClient.mock.lastCall![2] }
}

test("without a client key nothing is requested, and the flags count as settled", async () => {
  const { openClient } = await setUp("")
  expect([shown(), openClient.mock.calls]).toEqual(["settled, off", []])
})

test("only the value true turns a flag on, and a refused key ends the wait", async () => {
  const { listener } = await setUp("key")
  expect(shown()).toBe("waiting, off")
  act(() => listener().onRefused())
  expect(shown()).toBe("settled, off")
  act(() => listener().onValues(() => "true"))
  expect(shown()).toBe("settled, off")
  act(() => listener().onValues(() => true))
  expect(shown()).toBe("settled, on")
})

test("a refresh keeps the client; a new organization gets a new one, which is awaited for five seconds", async () => {
  const { close, listener, openClient, reloadUser, world } = await setUp("key")
  act(() => listener().onValues(() => true))
  await reloadUser()
  expect([shown(), openClient.mock.calls.length]).toEqual(["settled, on", 1])

  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"], shouldAdvanceTime: true })
  onTestFinished(() => void vi.useRealTimers())
  const organizationId = OrganizationId.make("another")
  world.people.byId.set(MARA.id, { ...MARA, organizationId })
  await reloadUser()
  await waitFor(() => expect(close).toHaveBeenCalledOnce())
  expect([shown(), openClient.mock.lastCall?.[1].attributes]).toEqual([
    "waiting, off",
    { email: MARA.email, organizationId },
  ])
  act(() => void vi.advanceTimersByTime(5000))
  expect(shown()).toBe("settled, off")
})

test("characters that the flag service refuses are encoded in the target's name", () => {
  expect(flagTargetOf({ ...MARA, email: "zoë+o'a&b#1€@x.example" }).name).toBe(
    "zoë plus o apostrophe a and b 23 1 E282AC @x.example",
  )
})
