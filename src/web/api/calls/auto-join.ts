import { Schema } from "effect"
import { AutoJoinPolicy } from "#contract/capture/recording-mode.ts"

export const AutoJoinMode = AutoJoinPolicy
export type AutoJoinMode = typeof AutoJoinMode.Type

export const AutoJoinPreferenceWire = Schema.Struct({ enabled: Schema.Boolean, mode: AutoJoinMode })
export type AutoJoinPreferenceWire = typeof AutoJoinPreferenceWire.Type

export const AutoJoinPreferenceUpdate = Schema.Struct({
  enabled: Schema.optionalKey(Schema.Boolean),
  mode: Schema.optionalKey(AutoJoinMode),
})
export type AutoJoinPreferenceUpdate = typeof AutoJoinPreferenceUpdate.Type

export const AutoJoinSyncResult = Schema.Struct({
  scheduled: Schema.Finite,
  cancelled: Schema.Finite,
  unchanged: Schema.Finite,
  reconciled: Schema.Finite,
})
export type AutoJoinSyncResult = typeof AutoJoinSyncResult.Type

export const CancelAllTrigger = Schema.Literals([
  "toggle_off",
  "calendar_disconnect",
  "sync_mode_off",
  "desktop_migration",
  "per_meeting_override",
])
export type CancelAllTrigger = typeof CancelAllTrigger.Type
