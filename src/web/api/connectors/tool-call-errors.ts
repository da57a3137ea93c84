/*
 * Defines the tagged errors of tool calls, stored credentials, CRM access and event subscriptions.
 * Those built with `apiError` fix an HTTP status, those built with `internalError` name none, and
 * those that carry more than a message spell out their fields with `Schema.TaggedError`. Several
 * share a status, so the tag, not the status, tells them apart.
 */
import { Schema } from "effect"
import { CapabilityKey } from "../actions/approval.ts"
import { apiError, internalError } from "../common/api-error.ts"
import { ConnectorProvider } from "./connector-provider.ts"

/** The thread has reached its limit of open connectors. */
export class NoRoomToOpen extends apiError<NoRoomToOpen>()("NoRoomToOpen", 409) {}

/**
 * A 502 like a failed tool call, whereas the credential errors below answer 409.
 */
export class ProviderAuthRejected extends apiError<ProviderAuthRejected>()("ProviderAuthRejected", 502) {}

export class CredentialRefreshUnsupported extends apiError<CredentialRefreshUnsupported>()(
  "CredentialRefreshUnsupported",
  409,
) {}

export class CredentialUnusable extends apiError<CredentialUnusable>()("CredentialUnusable", 409) {}

export class RefreshTokenRejected extends apiError<RefreshTokenRejected>()("RefreshTokenRejected", 409) {}

/**
 * The only kind that is told apart; any other failure has to leave `failureKind` out.
 */
export const ToolFailureKind = Schema.Literal("insufficient_scope")
export type ToolFailureKind = typeof ToolFailureKind.Type

/**
 * Written out in full for its two optional fields, so the status is given as an annotation.
 */
export class ToolInvocationFailed extends Schema.TaggedError<ToolInvocationFailed>()(
  "ToolInvocationFailed",
  {
    message: Schema.String,
    providerDetail: Schema.optionalKey(Schema.String),
    failureKind: Schema.optionalKey(ToolFailureKind),
  },
  { httpApiStatus: 502 },
) {}

/**
 * Shares 403 with ToolNotPermitted, which concerns the tool's policy.
 */
export class InsufficientPermission extends apiError<InsufficientPermission>()("InsufficientPermission", 403) {}

/** The tool's policy forbids the call. */
export class ToolNotPermitted extends apiError<ToolNotPermitted>()("ToolNotPermitted", 403) {}

/** `site` tells whether our own check refused before the call, or the connector did. */
export class CapabilityNotGranted extends Schema.TaggedError<CapabilityNotGranted>()("CapabilityNotGranted", {
  message: Schema.String,
  provider: ConnectorProvider,
  capability: CapabilityKey,
  site: Schema.Literals(["gate", "provider"]),
}) {}

export class CrmRecordNotFound extends internalError<CrmRecordNotFound>()("CrmRecordNotFound") {}

/**
 * One tag for every failed write, so callers branch on `reason`. It declares no HTTP status.
 */
export class CrmWriteFailed extends Schema.TaggedError<CrmWriteFailed>()("CrmWriteFailed", {
  message: Schema.String,
  reason: Schema.Literals([
    "provider_unavailable",
    "tool_absent",
    "tool_not_permitted",
    "tool_needs_approval",
    "insufficient_permission",
    "unsendable",
    "refused",
    "rejected",
    "unconfirmable",
    "sent_unconfirmed",
  ]),
}) {}

/**
 * Shares four reasons with CrmWriteFailed and adds "invocation_failed" and "unreadable"; a change
 * to a shared reason must be made in both lists.
 */
export class CrmMetadataUnavailable extends Schema.TaggedError<CrmMetadataUnavailable>()("CrmMetadataUnavailable", {
  message: Schema.String,
  reason: Schema.Literals([
    "provider_unavailable",
    "invocation_failed",
    "tool_absent",
    "tool_not_permitted",
    "insufficient_permission",
    "unreadable",
  ]),
}) {}

/**
 * From here to the end, each error has a tag but no status of its own.
 */
export class NoOpenUnit extends internalError<NoOpenUnit>()("NoOpenUnit") {}

export class OrganizationMismatch extends internalError<OrganizationMismatch>()("OrganizationMismatch") {}

export class InvalidSubscription extends internalError<InvalidSubscription>()("InvalidSubscription") {}

export class SubscriptionConflict extends internalError<SubscriptionConflict>()("SubscriptionConflict") {}

export class SubscriptionNotFound extends internalError<SubscriptionNotFound>()("SubscriptionNotFound") {}

export class EventSchedulingError extends internalError<EventSchedulingError>()("EventSchedulingError") {}
