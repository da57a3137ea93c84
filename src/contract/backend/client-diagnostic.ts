import { Schema } from "effect"
import { CaptureStartWindowSource } from "../capture/capture-session.ts"
import { textUpTo } from "../common/field-kinds.ts"
import { ZoomIdentityReadFailure } from "../meetings/zoom-identity.ts"

export const DiagnosticSource = Schema.Literals([
  "auto_updater",
  "session_liveness",
  "call_identification",
  "transcript_relay",
  "participant_events",
  "capture_start",
])
export type DiagnosticSource = typeof DiagnosticSource.Type

export const DiagnosticLevel = Schema.Literals(["warn", "error"])
export type DiagnosticLevel = typeof DiagnosticLevel.Type

export const DiagnosticCode = Schema.Literals([
  "update_floor_unparseable",
  "update_rejected_below_floor",
  "update_rejected_unparseable_version",
  "update_download_recheck_below_floor",
  "update_download_recheck_unparseable_version",
  "update_check_timeout",
  "update_installer_cache_clear_denied",
  "update_writability_probe_failed",
  "session_liveness_end_receipt",
  "session_liveness_end_verified",
  "session_liveness_end_grace",
  "call_identification_timeout",
  "call_identification_request_failed",
  "zoom_title_read_absent",
  "zoom_title_read_not_running",
  "zoom_title_read_timeout",
  "zoom_title_read_denied",
  "zoom_title_read_unavailable",
  "zoom_title_read_error",
  "zoom_identity_unread",
  "transcript_finals_lost",
  "participant_event_post_failed",
  "capture_start_timeout",
  "capture_start_window_mismatch",
  "capture_start_prepare_failed",
  "capture_start_refused",
  "capture_start_upload_token_failed",
])
export type DiagnosticCode = typeof DiagnosticCode.Type

const count = Schema.optionalKey(Schema.Natural)

/** Limited to a fixed list of short values, so that a diagnostic can't carry anything that was said in a call. */
export const ClientDiagnosticContext = Schema.Struct({
  version: Schema.optionalKey(textUpTo(64)),
  floor: Schema.optionalKey(textUpTo(64)),
  sessionId: Schema.optionalKey(textUpTo(64)),
  elapsedMs: Schema.optionalKey(Schema.Finite),
  attemptCount: Schema.optionalKey(Schema.Finite),
  errorCode: Schema.optionalKey(textUpTo(32)),
  linkFailure: Schema.optionalKey(ZoomIdentityReadFailure),
  topicFailure: Schema.optionalKey(ZoomIdentityReadFailure),
  interimDropped: count,
  finalDropped: count,
  finalOverflowDropped: count,
  finalAgedDropped: count,
  finalSessionEndDropped: count,
  httpStatus: Schema.optionalKey(Schema.Int),
  windowIdSource: Schema.optionalKey(CaptureStartWindowSource),
  msSincePreviousRecordingEnded: count,
  attempt: Schema.optionalKey(Schema.Int.check(Schema.isGreaterThanOrEqualTo(1))),
})
export type ClientDiagnosticContext = typeof ClientDiagnosticContext.Type

export const ClientDiagnostic = Schema.Struct({
  source: DiagnosticSource,
  level: DiagnosticLevel,
  code: DiagnosticCode,
  context: ClientDiagnosticContext,
})
export type ClientDiagnostic = typeof ClientDiagnostic.Type
