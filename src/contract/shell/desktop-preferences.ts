import { Schema } from "effect"
import { defaulted } from "../common/field-kinds.ts"

export const Theme = Schema.Literals(["light", "dark"])
export type Theme = typeof Theme.Type

export const AppearanceChoice = Schema.Literals(["light", "dark", "system"])
export type AppearanceChoice = typeof AppearanceChoice.Type

/** A window's background until its page has painted. */
export const THEME_LITERALS = { light: { background: "#ffffff" }, dark: { background: "#1c1c1c" } } as const

export const DesktopThemeChangedPayload = Schema.Struct({ theme: Theme, choice: AppearanceChoice })
export type DesktopThemeChangedPayload = typeof DesktopThemeChangedPayload.Type

export const DesktopFlagsChangedPayload = Schema.Struct({
  onCallActionsEnabled: Schema.Boolean,
  rawMediaTeamsMeetSetupEnabled: Schema.Boolean,
  captureStartRecoveryEnabled: defaulted(Schema.Boolean, false),
})
export type DesktopFlagsChangedPayload = typeof DesktopFlagsChangedPayload.Type

export const LaunchAtLoginPayload = Schema.Struct({ enabled: Schema.Boolean })
export type LaunchAtLoginPayload = typeof LaunchAtLoginPayload.Type

/** The tray has changed a setting on the backend, so the web app must read the settings again. */
export const SettingsInvalidatedPayload = Schema.Struct({})
export type SettingsInvalidatedPayload = typeof SettingsInvalidatedPayload.Type
