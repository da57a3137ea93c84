// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { activeMeeting } from "#web/meetings/meetings.fixture.ts"
import { useMobilePrimaryAction } from "./use-mobile-primary-action.ts"

test.each([
  ["/home", true, "meeting"],
  ["/threads/call", false, "meeting"],
  ["/threads/call", true, undefined],
])("during a call, the phone's top bar at %s with on-call actions %s offers %s", async (at, hasActions, kind) => {
  const backend = await connectToLocalBackend()
  const body = activeMeeting({ threadId: "call" })
  backend.controls.addFault({ path: /\/active$/, refuse: { status: 200, body } })
  const flags = { on_call_actions_enabled: hasActions }
  const { result } = await renderAppHook(useMobilePrimaryAction, { backend, at, flags })
  await until(() => result.current?.kind !== "add-orvo")
  expect(result.current?.kind).toBe(kind)
})
