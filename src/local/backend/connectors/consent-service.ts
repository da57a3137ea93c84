import { randomUUID } from "node:crypto"
import { Effect, Layer } from "effect"
import { HttpRouter, HttpServerRequest, HttpServerResponse, UrlParams } from "effect/http"
import { Backend } from "../services.ts"
import { adminConsentPage, authorizePage, expiredPage } from "./consent-pages.ts"
import type { Authorization } from "./consent-store.ts"
import { ADMIN_CONSENT_PATH, AUTHORIZE_PATH } from "./consent-urls.ts"

const html = (text: string, status = 200) => HttpServerResponse.text(text, { contentType: "text/html", status })
const expired = html(expiredPage(), 400)

const returnTo = (redirectUri: string, answer: Readonly<Record<string, string>>) =>
  HttpServerResponse.redirect(`${redirectUri}?${new URLSearchParams(answer).toString()}`)

/** A page is shown without a decision; its form posts one to the same URL. */
const readVisit = Effect.gen(function* () {
  const request = yield* HttpServerRequest.HttpServerRequest
  const state = new URLSearchParams(request.url.split("?")[1]).get("state") ?? ""
  const decision = request.method === "POST" ? UrlParams.toRecord(yield* request.urlParamsBody)["decision"] : undefined
  return { state, decision }
})

const scopesFor = ({ config }: Authorization, decision: unknown) => {
  const optional = decision === "approve-basic" ? config.capabilities.flatMap(({ scopes }) => scopes) : []
  return config.defaultScopes.filter((scope) => !optional.includes(scope))
}

/** Stands in for every connector's own authorization server: the user's consent, and an administrator's. */
export const ConsentLive = Layer.unwrap(
  Effect.gen(function* () {
    const { connectors, consents, people } = (yield* Backend).world

    const authorize = Effect.map(readVisit, ({ decision, state }) => {
      const authorization = consents.authorizationOf(state)
      if (!authorization) return expired
      const { config, issuer, member, redirectUri } = authorization
      const needsAdmin =
        config.requiresOrganizationApproval &&
        !connectors.setupOf(member.organizationId, config.provider).hasAdminConsent
      if (!decision) return html(authorizePage(config, people.byId.get(member.id)?.email ?? "", needsAdmin))
      if (decision === "deny" || needsAdmin) return returnTo(redirectUri, { error: "access_denied", state })
      authorization.grant = { code: randomUUID(), scopes: scopesFor(authorization, decision) }
      return returnTo(redirectUri, { code: authorization.grant.code, state, iss: issuer })
    })

    const adminConsent = Effect.map(readVisit, ({ decision, state }) => {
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

    return Layer.mergeAll(
      HttpRouter.add("GET", AUTHORIZE_PATH, authorize),
      HttpRouter.add("POST", AUTHORIZE_PATH, authorize),
      HttpRouter.add("GET", ADMIN_CONSENT_PATH, adminConsent),
      HttpRouter.add("POST", ADMIN_CONSENT_PATH, adminConsent),
    )
  }),
)
