import { Schema } from "effect"
import { AdHocBehavior, RecordingMode } from "../capture/recording-mode.ts"

export const DesktopSettings = Schema.Struct({
  /** Null until the user has chosen. */
  recordingMode: Schema.NullOr(RecordingMode),
  adHocBehavior: AdHocBehavior,
  /** The recording notice is typed into the Zoom chat. */
  chatInjectionEnabled: Schema.Boolean,
  launchAtLogin: Schema.Boolean,
  /** The overlay windows may appear in screen captures. */
  whisperScreenCaptureEnabled: Schema.Boolean,
  /** The pill stays on screen also while the main window is shown. */
  pillAlwaysVisibleEnabled: Schema.Boolean,
  onboardingAckAt: Schema.NullOr(Schema.Date),
  consentCardAckAt: Schema.NullOr(Schema.Date),
  migrationCompletedAt: Schema.NullOr(Schema.Date),
  firstCloseTooltipShown: Schema.Boolean,
})
export type DesktopSettings = typeof DesktopSettings.Type

export const DesktopSettingsUpdates = Schema.Struct({
  recordingMode: Schema.optionalKey(RecordingMode),
  adHocBehavior: Schema.optionalKey(AdHocBehavior),
  chatInjectionEnabled: Schema.optionalKey(Schema.Boolean),
  launchAtLogin: Schema.optionalKey(Schema.Boolean),
  whisperScreenCaptureEnabled: Schema.optionalKey(Schema.Boolean),
  pillAlwaysVisibleEnabled: Schema.optionalKey(Schema.Boolean),
})
export type DesktopSettingsUpdates = typeof DesktopSettingsUpdates.Type

/** The settings as the backend sends them. An absent `consentCardAckAt` means unknown, a null one pending. */
export const DesktopSettingsBody = Schema.Struct({
  ...DesktopSettings.fields,
  whisperScreenCaptureEnabled: Schema.optionalKey(Schema.Boolean),
  pillAlwaysVisibleEnabled: Schema.optionalKey(Schema.Boolean),
  onboardingAckAt: Schema.NullOr(Schema.String),
  consentCardAckAt: Schema.optionalKey(Schema.NullOr(Schema.String)),
  migrationCompletedAt: Schema.NullOr(Schema.String),
})
export type DesktopSettingsBody = typeof DesktopSettingsBody.Type

const dateOf = (text: string | null | undefined): Date | null => (text ? new Date(text) : null)

export const desktopSettingsFromBody = (body: DesktopSettingsBody): DesktopSettings => ({
  ...body,
  whisperScreenCaptureEnabled: body.whisperScreenCaptureEnabled ?? false,
  pillAlwaysVisibleEnabled: body.pillAlwaysVisibleEnabled ?? false,
  onboardingAckAt: dateOf(body.onboardingAckAt),
  consentCardAckAt: dateOf(body.consentCardAckAt),
  migrationCompletedAt: dateOf(body.migrationCompletedAt),
})
