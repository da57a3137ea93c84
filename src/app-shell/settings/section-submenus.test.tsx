// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import type { ReactNode } from "react"
import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "#design-system/menus/dropdown-menu.tsx"
import { SUNNIVA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installDesktop } from "#testing/page.ts"
import { type AppOptions, renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { settingsModalAtom } from "#web/settings/settings-modal-state.ts"
import { PanelSettingsSectionSubmenu, SettingsSectionSubmenu } from "./section-submenus.tsx"

/**
 * Puts the entry into a menu that is already open, so that a test can start with the entry itself.
 */
const openMenu = (entry: ReactNode, options?: AppOptions) =>
  renderApp(
    <DropdownMenu open>
      <DropdownMenuTrigger>Add</DropdownMenuTrigger>
      <DropdownMenuContent>{entry}</DropdownMenuContent>
    </DropdownMenu>,
    options,
  )

/**
 * The query waits for the item, since rows may appear only after the backend has answered. A
 * string has to match the whole accessible name, a pattern only part of it.
 */
const choose = async (name: string | RegExp) => fireEvent.click(await screen.findByRole("menuitem", { name }))

// A working connector leads to its detail, while the expired one and the last item lead to the
// section without a detail. The pattern allows for a space between the name and its badge.
test.each([
  ["Gmail", { section: "connectors", detail: { provider: "gmail" } }],
  [/^Notion\s?Reconnect$/, { section: "connectors" }],
  ["Manage connectors", { section: "connectors" }],
])("the connectors' submenu counts the expired ones, and %s opens the settings", async (item, state) => {
  const { registry } = await openMenu(<SettingsSectionSubmenu section="connectors" />)
  await choose("Connectors, 1 needs reconnection")
  await choose(item)
  // The state is polled because the settings need not be open yet when the click returns.
  await until(() => registry.get(settingsModalAtom).open)
  const { detail, section } = registry.get(settingsModalAtom)
  // Only the provider is compared, so other fields of the detail do not matter. `toEqual` treats
  // an undefined `detail` like a missing one.
  expect({ section, detail: detail && { provider: detail.provider } }).toEqual(state)
})

// With 0 no fault is added, and the user's empty list is shown. With 100 the status request keeps
// failing even if it is repeated.
test.each([
  ["No connectors yet", 0],
  ["Couldn't load connectors", 100],
])("without rows the submenu says: %s", async (note, times) => {
  const backend = await connectToLocalBackend({ userId: SUNNIVA.id })
  if (times) backend.controls.addFault({ path: /data-sources\/status/, times, refuse: { status: 500 } })
  await openMenu(<SettingsSectionSubmenu section="connectors" />, { backend })
  await choose("Connectors")
  // The note is marked as disabled, so it is not announced as something to choose.
  expect((await screen.findByText(note)).getAttribute("aria-disabled")).toBe("true")
})

test.each([
  ["skills", ["Manage skills"], { section: "skills" }],
  ["connectors", [/^Connectors/, "Gmail"], { section: "connectors", connector: "gmail" }],
] as const)("the call panel's %s entry asks the main window", async (section, items, request) => {
  const backend = await connectToLocalBackend()
  const { sent } = installDesktop()
  const { registry } = await openMenu(<PanelSettingsSectionSubmenu section={section} />, { backend })
  // The items are clicked in order: the connectors need one click for the submenu and one for the
  // row, the skills just one.
  for (const item of items) await choose(item)
  await until(() => sent.length > 0)
  // Exactly one message is sent, and the panel's own settings stay closed.
  expect([sent, registry.get(settingsModalAtom).open]).toEqual([[[IpcChannel.PanelOpenSettings, request]], false])
})
