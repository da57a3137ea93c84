/*
 * Serves the organization's side of connectors: links for an administrator's approval, the outcome
 * of that approval, and the credentials that an organization supplies. Creating a link stores a
 * request under a new state, and the public outcome handler finds the organization and the
 * connector again through that state, because it reads no current user. The status and the
 * credentials are written through `world.connectors`.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import {
  OrganizationCredentialUnsupported,
  OrgApprovalRequestRejected,
  OrgApprovalUnavailable,
} from "#web/api/connectors/connection-errors.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import { DataSourcesPublicGroup } from "#web/api/connectors/data-sources-public-group.ts"
import type { OrganizationCredentialInput } from "#web/api/connectors/organization-credential.ts"
import { InsufficientRole } from "#web/api/team/membership-errors.ts"
import { serve } from "../serving.ts"
import { ADMIN_CONSENT_PATH, consentUrl, roundTripFrom } from "./consent-urls.ts"
import { knownConnector } from "./own-connections.ts"

const noApproval = new OrgApprovalUnavailable({ message: "This connector has no organization approval." })

const approvalHandlers = serve(DataSourcesGroup, (backend) => ({
  getDataSourceApprovalLink: Effect.fnUntraced(function* ({ params, request }) {
    const [{ organizationId }, config] = [yield* CurrentUser, yield* knownConnector(params.provider)]
    if (!config.organizationApprovalAvailable) return yield* noApproval
    // A referer on the loopback address keeps both the link and the redirect on that address. A
    // different or missing referer falls back to the backend's configured origins.
    const { issuer, redirectUri } = roundTripFrom(backend, request.headers["referer"], config.provider)
    // This only stores the request. The status becomes `requested` when `markOrgApprovalRequested`
    // is called.
    const state = backend.world.consents.requestApproval({ organizationId, config, redirectUri })
    return { approvalLink: consentUrl(issuer, ADMIN_CONSENT_PATH, state) }
  }),
  markOrgApprovalRequested: Effect.fnUntraced(function* ({ params }) {
    const [{ organizationId }, config] = [yield* CurrentUser, yield* knownConnector(params.provider)]
    if (!config.hasOrganizationApprovalPath) return yield* noApproval
    backend.world.connectors.recordApproval(organizationId, config.provider, "requested")
    return {}
  }),
}))

const approvalOutcomeHandlers = serve(DataSourcesPublicGroup, ({ world }) => ({
  recordOrgApprovalOutcome: Effect.fnUntraced(function* ({ payload: { adminConsent, error, state } }) {
    const request = world.consents.approvalRequestOf(state)
    if (!request)
      return yield* new OrgApprovalRequestRejected({ message: "No approval was asked for with this state." })
    // The consent page sends `True`, hence the lower-casing. `True` without an error is recorded
    // as `reported`; an error or a missing value is recorded as `declined`.
    const isGranted = !error && adminConsent?.toLowerCase() === "true"
    world.connectors.recordApproval(
      request.organizationId,
      request.config.provider,
      isGranted ? "reported" : "declined",
    )
    return {}
  }),
}))

const credentialHandlers = serve(DataSourcesGroup, ({ world }) => {
  // Sets the credentials, or clears them if `keys` is null. The connector is checked before the
  // role, so someone who isn't an admin gets `OrganizationCredentialUnsupported` rather than
  // `InsufficientRole` for a connector that takes no credentials.
  const change = Effect.fnUntraced(function* (slug: string, keys: OrganizationCredentialInput | null) {
    const [member, config] = [yield* CurrentUser, yield* knownConnector(slug)]
    if (config.organizationCredential !== "required") {
      return yield* new OrganizationCredentialUnsupported({ message: "This connector takes no credentials." })
    }
    if (!world.people.admins.has(member.id)) {
      return yield* new InsufficientRole({ message: "Only an admin can change the credentials." })
    }
    world.connectors.changeCredential(member, config.provider, keys)
    return {}
  })
  return {
    setOrganizationCredential: ({ params, payload }) => change(params.provider, payload),
    clearOrganizationCredential: ({ params }) => change(params.provider, null),
  }
})

export const organizationHandlers = [approvalHandlers, approvalOutcomeHandlers, credentialHandlers]
