/*
 * Connects and disconnects a member's connectors through an OAuth round trip. The first handler
 * checks the preconditions, stores the pending consent and returns the URL of the consent page.
 * The second redeems the answer for scopes and only then creates or renews the connection. The
 * pending consent in `consents` links the two.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { ConnectionFailed, OrganizationCredentialMissing } from "#web/api/connectors/connection-errors.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import type { ProviderConfig } from "#web/api/connectors/provider-config.ts"
import { serve } from "../serving.ts"
import { AUTHORIZE_PATH, consentUrl, roundTripFrom } from "./consent-urls.ts"
import { knownConnector, ownConnection } from "./own-connections.ts"

/**
 * A "choice" scope accepts only a listed value, so a missing instance fails too. Another scope
 * accepts any string, and a provider without a scope accepts everything, even an instance that it
 * doesn't need.
 */
const acceptsInstance = ({ instanceScope: scope }: ProviderConfig, instance: string | undefined): boolean =>
  scope?._tag === "choice" ? scope.options.some(({ value }) => value === instance) : !scope || instance !== undefined

export const connectionHandlers = serve(DataSourcesGroup, (backend) => {
  const { connectors, consents } = backend.world
  return {
    initiateDataSourceConnection: Effect.fnUntraced(function* ({ params, payload }) {
      const { codeChallenge, instance, origin = backend.appOrigin } = payload
      const [member, config] = [yield* CurrentUser, yield* knownConnector(params.provider)]
      const { credential } = connectors.setupOf(member.organizationId, config.provider)
      // Cleared credentials keep their record but have null keys, so they count as missing, just
      // like credentials that were never set.
      if (config.organizationCredential === "required" && !credential?.keys) {
        return yield* new OrganizationCredentialMissing({ message: "An admin must add the credentials first." })
      }
      if (!acceptsInstance(config, instance)) {
        return yield* new ConnectionFailed({ message: "The connector has no such instance." })
      }
      const roundTrip = roundTripFrom(backend, origin, config.provider)
      // The state identifies this attempt when the browser comes back. The code challenge is
      // stored with it, to be compared with the verifier at completion.
      const state = consents.begin({ member, config, codeChallenge, ...roundTrip }, origin)
      return { authUrl: consentUrl(roundTrip.issuer, AUTHORIZE_PATH, state), state }
    }),

    completeDataSourceConnection: Effect.fnUntraced(function* ({ params, payload }) {
      const [member, config] = [yield* CurrentUser, yield* knownConnector(params.provider)]
      // A wrong code, verifier, issuer or connector and an expired state all end in the same
      // error, which doesn't say what was wrong.
      const grantedScopes = consents.redeem(member, config.provider, payload)
      if (!grantedScopes) return yield* new ConnectionFailed({ message: "The authorization is invalid or was used." })
      connectors.connect(member, config.provider, grantedScopes)
      if (config.hasOrganizationApprovalPath) {
        connectors.recordApproval(member.organizationId, config.provider, "confirmed")
      }
      return { grantedScopes }
    }),

    disconnectDataSource: Effect.fnUntraced(function* ({ params }) {
      connectors.disconnect((yield* ownConnection(backend.world, params.provider)).connection)
      return {}
    }),
  }
})
