/*
 * Declares the errors of connecting a provider, asking for an organisation's approval and managing
 * its credential or tool policy. Apart from the rejection, which carries a reason code and a text
 * for the user, they hold only a message. Several share a status, so a client has to tell them
 * apart by tag: a 404 can be `NotConnected`, `UnknownProvider`, `OrgApprovalUnavailable` or
 * `OrganizationCredentialUnsupported`.
 */
import { Schema } from "effect"
import { textUpTo } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"

export class NotConnected extends apiError<NotConnected>()("NotConnected", 404) {}

export class UnknownProvider extends apiError<UnknownProvider>()("UnknownProvider", 404) {}

export class ConnectionFailed extends apiError<ConnectionFailed>()("ConnectionFailed", 502) {}

/**
 * A closed list: a rejection with another code doesn't decode as `ConnectionRejected`, so a new
 * code has to be known here before it is sent.
 */
export const ConnectionRejectionReason = Schema.Literals(["identity_conflict", "enrichment_failed"])
export type ConnectionRejectionReason = typeof ConnectionRejectionReason.Type

/** The user consented, but the backend rejected the connection. `userMessage` is shown unchanged. */
export class ConnectionRejected extends Schema.TaggedError<ConnectionRejected>()(
  "ConnectionRejected",
  { reasonCode: ConnectionRejectionReason, userMessage: textUpTo(500) },
  { httpApiStatus: 409 },
) {}

export class OrgApprovalRequestRejected extends apiError<OrgApprovalRequestRejected>()(
  "OrgApprovalRequestRejected",
  400,
) {}

export class OrgApprovalUnavailable extends apiError<OrgApprovalUnavailable>()("OrgApprovalUnavailable", 404) {}

export class OrgApprovalRateLimited extends apiError<OrgApprovalRateLimited>()("OrgApprovalRateLimited", 429) {}

export class OrganizationCredentialUnsupported extends apiError<OrganizationCredentialUnsupported>()(
  "OrganizationCredentialUnsupported",
  404,
) {}

/**
 * Shares 409 with `ConnectionRejected`, but has `message` where that one has `userMessage`.
 */
export class OrganizationCredentialMissing extends apiError<OrganizationCredentialMissing>()(
  "OrganizationCredentialMissing",
  409,
) {}

export class InvalidToolPolicy extends apiError<InvalidToolPolicy>()("InvalidToolPolicy", 422) {}

export class ProviderUnavailable extends apiError<ProviderUnavailable>()("ProviderUnavailable", 502) {}
