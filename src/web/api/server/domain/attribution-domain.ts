/*
 * Defines the records that trace a new account back to the marketing data captured before signup,
 * with the settings and errors that go with them. A capture holds the bundle, a pending record
 * ties a claim ticket to that capture, and a signup record joins a bundle to a user and
 * organization. The background job allows attempts 0 to 2, which match its three delays of 1, 5
 * and 10 minutes; another delay needs a wider range too. Reading the settings is the only effect
 * that runs here.
 */
import { Config, Duration, Effect, Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { internalError } from "../../common/api-error.ts"
import { wholeNumberBetween } from "../../common/fields.ts"
import { AttributionBundle } from "../../marketing/attribution-bundle.ts"
import { DEFAULT_ATTRIBUTION_WINDOWS, makeAttributionWindows } from "../../marketing/attribution-windows.ts"
import { ClaimTicketId } from "../../marketing/claim-ticket.ts"

/**
 * Branded so that the compiler rejects a contact's id where a capture's is expected. Both are
 * ordinary strings at runtime.
 */
export const AttributionCaptureId = Schema.String.pipe(Schema.brand("AttributionCaptureId"))
export type AttributionCaptureId = typeof AttributionCaptureId.Type

export const MarketingContactId = Schema.String.pipe(Schema.brand("MarketingContactId"))
export type MarketingContactId = typeof MarketingContactId.Type

/** Where a bundle or its ticket was found. */
export const AttributionSource = Schema.Literals([
  "web_localstorage",
  "state_bridge",
  "web_tracking_cookie",
  "quarantine_url",
  "zone_identifier",
  "installer_filename",
  "deep_link_claim",
  "unavailable",
])
export type AttributionSource = typeof AttributionSource.Type

export const SignupPlatform = Schema.Literals(["web", "desktop_macos", "desktop_windows"])
export type SignupPlatform = typeof SignupPlatform.Type

/**
 * Spread into the signup record, the account and the job's payload, so a field added here becomes
 * required in all three.
 */
const account = { userId: UserId, organizationId: OrganizationId }

/**
 * The time of capture may be unknown, but the time of receipt is always recorded.
 */
export const AttributionCapture = Schema.Struct({
  id: AttributionCaptureId,
  bundle: AttributionBundle,
  capturedAt: Schema.NullOr(Schema.Date),
  receivedAt: Schema.Date,
})
export type AttributionCapture = typeof AttributionCapture.Type

/**
 * Holds the capture's id rather than its bundle, so the capture has to be looked up to get the
 * data. redeemedAt is null until the ticket is used.
 */
export const PendingAttribution = Schema.Struct({
  ticketId: ClaimTicketId,
  captureId: AttributionCaptureId,
  expiresAt: Schema.Date,
  redeemedAt: Schema.NullOr(Schema.Date),
})
export type PendingAttribution = typeof PendingAttribution.Type

/**
 * Carries its own bundle, so the record can be read without the capture. captureId is null when no
 * stored capture stands behind it, but a bundle is required even then.
 */
export const SignupAttribution = Schema.Struct({
  ...account,
  attributionSource: AttributionSource,
  platform: SignupPlatform,
  bundle: AttributionBundle,
  captureId: Schema.NullOr(AttributionCaptureId),
  capturedAt: Schema.NullOr(Schema.Date),
  receivedAt: Schema.Date,
})
export type SignupAttribution = typeof SignupAttribution.Type

export const AttributionAccount = Schema.Struct({ ...account, createdAt: Schema.Date })
export type AttributionAccount = typeof AttributionAccount.Type

export const MarketingContact = Schema.Struct({ id: MarketingContactId, email: Schema.String })
export type MarketingContact = typeof MarketingContact.Type

/**
 * The page's address may be null, yet the time and the bundle must be there.
 */
export const TrackedPageView = Schema.Struct({
  pageUrl: NullableText,
  occurredAt: Schema.Date,
  bundle: AttributionBundle,
})
export type TrackedPageView = typeof TrackedPageView.Type

/** The background job that asks the marketing provider where a new user came from. `attempt` picks the delay. */
export const resolveSignupAttributionJob = {
  name: "resolve_marketing_signup_attribution",
  delays: [1, 5, 10].map(Duration.minutes),
  payload: Schema.Struct({
    ...account,
    email: Schema.String,
    platform: SignupPlatform,
    attributionSource: Schema.optionalKey(AttributionSource.pick(["state_bridge", "web_tracking_cookie"])),
    attempt: wholeNumberBetween(0, 2),
  }),
} as const

/**
 * The setting is a number of days, and 0.5 gives 12 hours. The fallback applies only if the
 * setting is missing: a value that isn't a finite number fails instead of being silently replaced.
 */
const daysSetting = (name: string, fallback: Duration.Duration) =>
  Config.Finite(name).pipe(Config.map(Duration.days), Config.withDefault(fallback))

/** The time limits from the backend's settings. Fails at start-up if the two settings contradict each other. */
export const configuredAttributionWindows = Effect.gen(function* () {
  // Each default stands in for its own setting. If only one is set, it is still checked against
  // the other's default, so a single setting can cause the failure.
  const { captureFreshness, redemptionWindow } = DEFAULT_ATTRIBUTION_WINDOWS
  // makeAttributionWindows returns a Result, and fromResult moves its failure into the Effect's
  // error channel, where failures to read a setting end up as well.
  return yield* Effect.fromResult(
    makeAttributionWindows(
      yield* daysSetting("MARKETING_ATTRIBUTION_CAPTURE_FRESHNESS_DAYS", captureFreshness),
      yield* daysSetting("MARKETING_ATTRIBUTION_REDEMPTION_WINDOW_DAYS", redemptionWindow),
    ),
  )
})

/**
 * This and the next two errors carry the same ticket id but separate tags, so a handler can tell
 * an unknown, an expired and a used ticket apart.
 */
export class ClaimTicketNotFound extends Schema.TaggedError<ClaimTicketNotFound>()("ClaimTicketNotFound", {
  ticketId: ClaimTicketId,
}) {}

export class ClaimTicketExpired extends Schema.TaggedError<ClaimTicketExpired>()("ClaimTicketExpired", {
  ticketId: ClaimTicketId,
}) {}

export class ClaimTicketAlreadyRedeemed extends Schema.TaggedError<ClaimTicketAlreadyRedeemed>()(
  "ClaimTicketAlreadyRedeemed",
  { ticketId: ClaimTicketId },
) {}

export class SignupAttributionAlreadyRecorded extends Schema.TaggedError<SignupAttributionAlreadyRecorded>()(
  "SignupAttributionAlreadyRecorded",
  { userId: UserId },
) {}

export class AttributionAccountNotFound extends Schema.TaggedError<AttributionAccountNotFound>()(
  "AttributionAccountNotFound",
  { userId: UserId },
) {}

/**
 * Both figures are in milliseconds, so they can be compared directly: an age of two days is
 * 172800000.
 */
export class AccountOutsideAcceptanceWindow extends Schema.TaggedError<AccountOutsideAcceptanceWindow>()(
  "AccountOutsideAcceptanceWindow",
  { userId: UserId, accountAgeMillis: Schema.Finite, acceptanceWindowMillis: Schema.Finite },
) {}

/**
 * operation is free text that says which step failed; the underlying cause isn't a field of the
 * error.
 */
export class AttributionStoreError extends Schema.TaggedError<AttributionStoreError>()("AttributionStoreError", {
  operation: Schema.String,
}) {}

export class StateBindingUnreadable extends Schema.TaggedError<StateBindingUnreadable>()("StateBindingUnreadable", {
  operation: Schema.String,
}) {}

/**
 * Kept apart from MarketingProviderRejected by its tag alone, as the two have the same field.
 * Merging them would take that distinction from handlers.
 */
export class MarketingProviderUnavailable extends Schema.TaggedError<MarketingProviderUnavailable>()(
  "MarketingProviderUnavailable",
  { operation: Schema.String },
) {}

export class MarketingProviderRejected extends Schema.TaggedError<MarketingProviderRejected>()(
  "MarketingProviderRejected",
  { operation: Schema.String },
) {}

export class AttributionCaptureMissing extends Schema.TaggedError<AttributionCaptureMissing>()(
  "AttributionCaptureMissing",
  {},
) {}

/**
 * Has no fields, so the unreadable payload, which may include an email address, isn't copied into
 * the error.
 */
export class MarketingLookupPayloadUnreadable extends Schema.TaggedError<MarketingLookupPayloadUnreadable>()(
  "MarketingLookupPayloadUnreadable",
  {},
) {}

export class JobNotFound extends internalError<JobNotFound>()("JobNotFound") {}

export class SchedulingError extends internalError<SchedulingError>()("SchedulingError") {}

/**
 * retryable can only be true and is filled in by the constructor, so code that creates the error
 * passes just the message.
 */
export class JobUpsertContention extends Schema.TaggedError<JobUpsertContention>()("JobUpsertContention", {
  message: Schema.String,
  retryable: Schema.tag(true),
}) {}
