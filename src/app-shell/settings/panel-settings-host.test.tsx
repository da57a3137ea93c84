// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installDesktop } from "#testing/page.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { useSettingsModal } from "#web/settings/settings-modal-state.ts"
import { PanelSettingsHost } from "./panel-settings-host.ts"

// The hook and the host share one modal state. The two requests need separate `act` calls, so that
// the host's effect handles and closes the first before the second arrives.
test("each request of the call panel for the connectors opens the main window's settings", async () => {
  const backend = await connectToLocalBackend()
  const { sent } = installDesktop()
  const { result } = await renderAppHook(useSettingsModal, { backend, beside: <PanelSettingsHost /> })
  act(() => result.current.openSettings("connectors"))
  act(() => result.current.openConnectorDetail("teams", { approvalDenied: true }))
  // Only the section and the connector cross the bridge; `approvalDenied` stays behind.
  const open = (request: object) => [IpcChannel.PanelOpenSettings, { section: "connectors", ...request }]
  await expect.poll(() => sent).toEqual([open({}), open({ connector: "teams" })])
  // The host has closed the panel's own state, so a later request is a change again.
  expect(result.current.state.open).toBe(false)
})
