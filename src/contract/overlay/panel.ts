import { Schema } from "effect"
import { isProviderSlugShape } from "../shell/navigation.ts"

export const PanelCommandPayload = Schema.Struct({ command: Schema.Literal("open_transcript") })
export type PanelCommandPayload = typeof PanelCommandPayload.Type

export const PanelResizePayload = Schema.Struct({ dy: Schema.Finite })
export type PanelResizePayload = typeof PanelResizePayload.Type

/** The settings sections that the call panel may open. */
export const PLUS_MENU_SETTINGS_SECTION = { skills: "skills", connectors: "connectors" } as const

const ProviderSlug = Schema.String.check(
  Schema.makeFilter((text) => isProviderSlugShape(text) || "connector must be a provider slug"),
)

export const PanelOpenSettingsPayload = Schema.Union([
  Schema.Struct({ section: Schema.Literal(PLUS_MENU_SETTINGS_SECTION.skills) }),
  Schema.Struct({
    section: Schema.Literal(PLUS_MENU_SETTINGS_SECTION.connectors),
    connector: Schema.optionalKey(ProviderSlug),
  }),
])
export type PanelOpenSettingsPayload = typeof PanelOpenSettingsPayload.Type

/** The request becomes a URL of the main window, so unknown fields are rejected. */
export const decodePanelOpenSettings = Schema.decodeUnknownResult(PanelOpenSettingsPayload, {
  errors: "all",
  onExcessProperty: "error",
})
