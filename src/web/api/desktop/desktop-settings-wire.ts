/*
 * Defines the answers of the settings, migration and activation endpoints. DesktopSettings extends
 * the shared settings body with two flags that decode to false when absent, and with a first-call
 * time that must equal one fixed text.
 */
import { Schema } from "effect"
import { DesktopSettingsBody } from "#contract/shell/desktop-settings.ts"
import { defaulted } from "#contract/common/field-kinds.ts"
import { AutoJoinConflict } from "#contract/capture/recording-mode.ts"

/** Older desktop apps still read this field; no endpoint writes it. */
export const FIRST_CALL_ACK_AT = "1970-01-01T00:00:00.000Z"

/** The settings as the endpoints carry them: times as text. */
export const DesktopSettings = Schema.Struct({
  ...DesktopSettingsBody.fields,
  whisperScreenCaptureEnabled: defaulted(Schema.Boolean, false),
  pillAlwaysVisibleEnabled: defaulted(Schema.Boolean, false),
  firstCallAckAt: Schema.Literal(FIRST_CALL_ACK_AT),
})
export type DesktopSettings = typeof DesktopSettings.Type

/**
 * An alias, so this answer follows a change to `AutoJoinConflict`.
 */
export const MigrationStatusResponse = AutoJoinConflict
export type MigrationStatusResponse = typeof MigrationStatusResponse.Type

/**
 * Carries only a flag, apart from the conflict details in the status answer.
 */
export const MigrationCompletedResponse = Schema.Struct({ completed: Schema.Boolean })
export type MigrationCompletedResponse = typeof MigrationCompletedResponse.Type

export const DesktopActivation = Schema.Struct({ completedCallCount: Schema.Finite })
export type DesktopActivation = typeof DesktopActivation.Type
