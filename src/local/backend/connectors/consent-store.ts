import { createHash, randomUUID } from "node:crypto"
import type { OrganizationId } from "#contract/common/identifiers.ts"
import { OAUTH_STATE_SEPARATOR } from "#web/api/connectors/data-source-connect.ts"
import type { ProviderConfig } from "#web/api/connectors/provider-config.ts"
import type { StoreDeps } from "../events.ts"
import { MINUTE_MS } from "../time.ts"
import type { Member } from "./connector-store.ts"

const AUTHORIZATION_LIFE_MS = 10 * MINUTE_MS

/** A user's OAuth flow, from its start until the code is exchanged. */
export interface Authorization {
  readonly member: Member
  readonly config: ProviderConfig
  readonly codeChallenge: string
  readonly redirectUri: string
  readonly issuer: string
  readonly expires: number
  /** Set when the user has consented. */
  grant?: { readonly code: string; readonly scopes: ReadonlyArray<string> }
}

/** A link for an administrator. It doesn't expire, because it is sent by mail or chat and may be opened days later. */
export interface ApprovalRequest {
  readonly organizationId: OrganizationId
  readonly config: ProviderConfig
  readonly redirectUri: string
}

export interface Exchange {
  readonly state: string
  readonly code: string
  readonly codeVerifier: string
  readonly issuer: string | null
}

export const newState = (prefix: string, origin: string) =>
  [prefix + randomUUID(), Buffer.from(origin).toString("base64url")].join(OAUTH_STATE_SEPARATOR)

/** The pending OAuth flows of all connectors, by their state. */
export const makeConsentStore = ({ now }: StoreDeps) => {
  const authorizations = new Map<string, Authorization>()
  const approvalRequests = new Map<string, ApprovalRequest>()

  const authorizationOf = (state: string): Authorization | undefined => {
    const authorization = authorizations.get(state)
    return authorization && authorization.expires > now() ? authorization : undefined
  }

  return {
    authorizationOf,

    /** Returns the state, which contains the origin to which the callback page passes the result on. */
    begin: (authorization: Omit<Authorization, "expires">, origin: string): string => {
      const state = newState("", origin)
      authorizations.set(state, { ...authorization, expires: now() + AUTHORIZATION_LIFE_MS })
      return state
    },

    /** The granted scopes, or undefined if anything doesn't match. A state can be redeemed only once. */
    redeem: (member: Member, provider: string, exchange: Exchange): ReadonlyArray<string> | undefined => {
      const authorization = authorizationOf(exchange.state)
      if (authorization?.member.id !== member.id) return undefined
      authorizations.delete(exchange.state)
      const isValid =
        authorization.member.organizationId === member.organizationId &&
        authorization.config.provider === provider &&
        authorization.grant?.code === exchange.code &&
        authorization.codeChallenge === createHash("sha256").update(exchange.codeVerifier).digest("base64url") &&
        (exchange.issuer === null || exchange.issuer === authorization.issuer)
      return isValid ? authorization.grant?.scopes : undefined
    },

    requestApproval: (request: ApprovalRequest): string => {
      const state = newState("orgapproval-v1.", new URL(request.redirectUri).origin)
      approvalRequests.set(state, request)
      return state
    },

    approvalRequestOf: (state: string): ApprovalRequest | undefined => approvalRequests.get(state),
  }
}
