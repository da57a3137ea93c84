/*
 * Answers the two consent routes of a connector flow. Each visit carries a state that is looked up
 * in the shared consent store: an unknown state gets the expired page, a visit without a decision
 * gets the form, and a decision redirects to the stored URI. Approving as a user leaves a code in
 * the pending authorization for the later exchange. Approving as an administrator sets the
 * organization's consent flag, which the user's route reads.
 */
import { randomUUID } from "node:crypto"
import { Effect, Layer } from "effect"
import { Backend } from "../services.ts"
import { adminConsentPage, authorizePage } from "./consent-pages.ts"
import type { Authorization } from "./consent-store.ts"
import { ADMIN_CONSENT_PATH, AUTHORIZE_PATH } from "./consent-urls.ts"
import { consentRoute, expired, html, returnTo } from "./consent-visit.ts"

/**
 * With the default scopes a, b and c and one capability that has c, `approve-basic` grants a and
 * b, while `approve` grants all three.
 */
const scopesFor = ({ config }: Authorization, decision: unknown) => {
  const optional = decision === "approve-basic" ? config.capabilities.flatMap(({ scopes }) => scopes) : []
  return config.defaultScopes.filter((scope) => !optional.includes(scope))
}

/** Simulates the authorization servers of all connectors: the consent pages for users and for administrators. */
export const ConsentLive = Layer.unwrap(
  Effect.gen(function* () {
    const { connectors, consents, people } = (yield* Backend).world

    const authorize = consentRoute(AUTHORIZE_PATH, ({ decision, state }) => {
      const authorization = consents.authorizationOf(state)
      if (!authorization) return expired
      const { config, issuer, member, redirectUri } = authorization
      const needsAdmin =
        config.requiresOrganizationApproval &&
        !connectors.setupOf(member.organizationId, config.provider).hasAdminConsent
      if (!decision) return html(authorizePage(config, people.byId.get(member.id)?.email ?? "", needsAdmin))
      // The need for an admin is worked out again for the POST, so an approval sent too early ends
      // like a denial.
      if (decision === "deny" || needsAdmin) return returnTo(redirectUri, { error: "access_denied", state })
      // Must be stored before the redirect, because `redeem` compares the returned code with this
      // grant and hands out its scopes.
      authorization.grant = { code: randomUUID(), scopes: scopesFor(authorization, decision) }
      return returnTo(redirectUri, { code: authorization.grant.code, state, iss: issuer })
    })

    const adminConsent = consentRoute(ADMIN_CONSENT_PATH, ({ decision, state }) => {
      const request = consents.approvalRequestOf(state)
      if (!request) return expired
      const { config, organizationId, redirectUri } = request
      if (!decision) return html(adminConsentPage(config))
      if (decision === "deny") {
        const description = "The administrator declined the request."
        return returnTo(redirectUri, { error: "access_denied", error_description: description, state })
      }
      connectors.setupOf(organizationId, config.provider).hasAdminConsent = true
      return returnTo(redirectUri, { admin_consent: "True", tenant: organizationId, state })
    })

    return Layer.merge(authorize, adminConsent)
  }),
)
