import { Schema } from "effect"
import {
  CaptureHealthMedia,
  CaptureHealthSource,
  RuntimeExitSignal,
  RuntimeRecoveredBy,
  RuntimeUptimeBucket,
} from "../capture/capture-health.ts"
import { StopReason } from "../capture/capture-session.ts"
import { NullableText } from "../common/field-kinds.ts"
import { Platform } from "../capture/permissions.ts"
import { PromptKind } from "../overlay/quick-prompt.ts"
import { ManualStartBlockedReason } from "../capture/start-refusal.ts"

export const ManualStartSurfaceSchema = Schema.Literals(["home", "header", "workspaces", "tray"])
export type ManualStartSurface = typeof ManualStartSurfaceSchema.Type

const event = <const Name extends string, const Fields extends Schema.Struct.Fields>(name: Name, properties: Fields) =>
  Schema.Struct({ name: Schema.Literal(name), properties: Schema.Struct(properties) })

/** The main process has no analytics client, so it sends these events to the web app, which reports them. */
export const TrackDesktopEventPayload = Schema.Union([
  event("desktop.manual.start.invoked", {
    surface: ManualStartSurfaceSchema,
    placement: Schema.Literals(["new_thread", "in_thread"]),
  }),
  event("desktop.manual.start.blocked", { reason: ManualStartBlockedReason, surface: ManualStartSurfaceSchema }),
  event("desktop.tray.stop.invoked", {
    scope: Schema.Literals(["row", "all"]),
    kind: Schema.Literals(["bot", "desktop_capture", "mixed"]),
    live_count: Schema.Number,
  }),
  event("desktop.tray.start.invoked", { recording_count: Schema.Number, unrecorded_live_count: Schema.Number }),
  event("desktop.tray.settings.clicked", {}),
  event("desktop.tray.update_check.clicked", {}),
  event("desktop.pill.resized", { width: Schema.Number, crossed_threshold: Schema.Boolean }),
  event("desktop.pill.response.opened", { prompt: PromptKind }),
  event("desktop.auto.update.managed_mode_detected", { app_version: Schema.String }),
  event("desktop.auto.update.notice_shown", {
    app_version: Schema.String,
    offered_version: Schema.String,
    trigger: Schema.Literals(["background", "manual"]),
  }),
  event("desktop.capture.health.stopped", {
    media: CaptureHealthMedia,
    source: CaptureHealthSource,
    os: Platform,
    sessionId: Schema.String,
  }),
  event("desktop.recording.runtime.exited", {
    clean: Schema.Boolean,
    signal: RuntimeExitSignal,
    uptime: RuntimeUptimeBucket,
    recoveredBy: RuntimeRecoveredBy,
    os: Platform,
  }),
  event("desktop.recording.stopped", {
    reason: StopReason,
    sessionId: NullableText,
    durationSeconds: Schema.NullOr(Schema.Number),
  }),
])
export type TrackDesktopEventPayload = typeof TrackDesktopEventPayload.Type
