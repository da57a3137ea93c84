/*
 * Draws the menu entries that lead to the settings: a submenu with the connectors' status, or a
 * plain item for the skills. Both exported components share one entry and differ in where a choice
 * leads: to this window's modal state, or over the desktop bridge to the main window.
 */
import { DropdownMenuItem, DropdownMenuSeparator, runAfterMenuCloses } from "#design-system/menus/dropdown-menu.tsx"
import type { ComposerSettingsEntryProps } from "#web/base/composer-settings-entry.ts"
import { openDesktopSettingsSection } from "#web/base/desktop-bridge-client.ts"
import { ConnectorStatusSubmenu } from "#web/connectors/status/connector-status-submenu.tsx"
import type { ConnectorStatusTargets } from "#web/connectors/status/use-connector-status-summary.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"

interface Props extends ComposerSettingsEntryProps {
  /**
   * When left out, the connectors' submenu uses its own targets, which open the settings in this
   * window.
   */
  readonly targets?: ConnectorStatusTargets
  readonly onManage: () => void
}

/**
 * Any section other than the connectors gets the skills item, so a further section needs its own
 * branch here.
 */
const SectionEntry = ({ section, targets, onManage }: Props) =>
  section === "connectors" ? (
    <ConnectorStatusSubmenu targets={targets} onManage={onManage} />
  ) : (
    <>
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={runAfterMenuCloses(onManage)}>Manage skills</DropdownMenuItem>
    </>
  )

/** A submenu that leads to a section of this window's settings. */
export const SettingsSectionSubmenu = ({ section }: ComposerSettingsEntryProps) => {
  const { openSettings } = useSettingsModalActions()
  return <SectionEntry section={section} onManage={() => openSettings(section)} />
}

/**
 * It depends on nothing from a render, so one object serves them all.
 */
const MAIN_WINDOW: ConnectorStatusTargets = {
  openDetail: (connector) => openDesktopSettingsSection({ section: "connectors", connector }),
  openDirectory: () => openDesktopSettingsSection({ section: "connectors" }),
}

/** The same for the call panel, which has no settings dialog and opens the main window's. */
export const PanelSettingsSectionSubmenu = ({ section }: ComposerSettingsEntryProps) => (
  <SectionEntry section={section} targets={MAIN_WINDOW} onManage={() => openDesktopSettingsSection({ section })} />
)
