import { Schema } from "effect"

// The backend's error responses to the desktop app: an HTTP status, and a body with `_tag` and `message`.

const fields = { message: Schema.String }
const at = (httpApiStatus: number) => ({ httpApiStatus })

export const RECORDING_SESSION_NOT_FOUND_TAG = "RecordingSessionNotFound"

export class DesktopSettingsNotFound extends Schema.TaggedError<DesktopSettingsNotFound>()(
  "DesktopSettingsNotFound",
  fields,
  at(404),
) {}

export class InvalidDesktopSettings extends Schema.TaggedError<InvalidDesktopSettings>()(
  "InvalidDesktopSettings",
  fields,
  at(422),
) {}

export class NotetakerInvariantError extends Schema.TaggedError<NotetakerInvariantError>()(
  "NotetakerInvariantError",
  fields,
  at(500),
) {}

export class RecordingModeRequired extends Schema.TaggedError<RecordingModeRequired>()(
  "RecordingModeRequired",
  fields,
  at(409),
) {}

export class OverrideTargetIsSeries extends Schema.TaggedError<OverrideTargetIsSeries>()(
  "OverrideTargetIsSeries",
  fields,
  at(409),
) {}

export class MigrationError extends Schema.TaggedError<MigrationError>()("MigrationError", fields, at(500)) {}

export class RecordingTokenError extends Schema.TaggedError<RecordingTokenError>()(
  "RecordingTokenError",
  fields,
  at(502),
) {}

export class RecordingDisabled extends Schema.TaggedError<RecordingDisabled>()("RecordingDisabled", fields, at(403)) {}

export class RecordingSessionNotFound extends Schema.TaggedError<RecordingSessionNotFound>()(
  "RecordingSessionNotFound",
  fields,
  at(404),
) {}

export class SessionEndPublishFailed extends Schema.TaggedError<SessionEndPublishFailed>()(
  "SessionEndPublishFailed",
  fields,
  at(500),
) {}

export class TranscriptIngestError extends Schema.TaggedError<TranscriptIngestError>()(
  "TranscriptIngestError",
  fields,
  at(500),
) {}

export class ClientDiagnosticRateLimited extends Schema.TaggedError<ClientDiagnosticRateLimited>()(
  "ClientDiagnosticRateLimited",
  fields,
  at(429),
) {}

/** Also raised by the main process's own settings and consent operations. */
export class ConsentError extends Schema.TaggedError<ConsentError>()("ConsentError", fields, at(500)) {}

export class PracticeCallUnavailable extends Schema.TaggedError<PracticeCallUnavailable>()(
  "PracticeCallUnavailable",
  fields,
  at(403),
) {}

export class PracticeCallFailed extends Schema.TaggedError<PracticeCallFailed>()(
  "PracticeCallFailed",
  fields,
  at(503),
) {}

export class PracticeCallNotFound extends Schema.TaggedError<PracticeCallNotFound>()(
  "PracticeCallNotFound",
  fields,
  at(404),
) {}
