import { optionalOnDemand } from "#web/base/code-on-demand.tsx"

// The values of `ComposerSettingsEntryContext`. They bring every connector's logo, so they load when the menu opens.

export const SettingsSectionSubmenu = optionalOnDemand(
  async () => (await import("./section-submenus.tsx")).SettingsSectionSubmenu,
)

export const PanelSettingsSectionSubmenu = optionalOnDemand(
  async () => (await import("./section-submenus.tsx")).PanelSettingsSectionSubmenu,
)
