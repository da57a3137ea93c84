/*
 * Carries out the organisation's part of connecting a data source: admin approvals and the
 * credentials of its own application. The actions are bound to one registry and send their
 * requests through `runWrite`, whose result they turn into an outcome with a message for the user.
 * Those that change something name the status query's key, so the new state arrives through the
 * statuses and not through the outcome. Fetching an approval link changes nothing and names no
 * key.
 */
import { Redacted, Schema } from "effect"
import type { AtomRegistry } from "effect/reactivity"
import { type ActionOutcome, OUTCOME_SUCCESS, outcomeFailure } from "#web/account/action-outcome.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import { OrganizationCredentialInput } from "#web/api/connectors/organization-credential.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { isHttpsUrl } from "../oauth/oauth-window.ts"
import {
  APPROVAL_LINK_FAILED_MESSAGE,
  APPROVAL_REQUEST_FAILED_MESSAGE,
  type CredentialAction,
  credentialErrorMessage,
} from "./connection-messages.ts"
import { DATA_SOURCE_CONNECTIONS_KEYS as reactivityKeys } from "./data-source-status.ts"

const fetchApprovalLink = ApiClient.mutation(DataSourcesGroup, "getDataSourceApprovalLink")
const markRequested = ApiClient.mutation(DataSourcesGroup, "markOrgApprovalRequested")
const saveCredential = ApiClient.mutation(DataSourcesGroup, "setOrganizationCredential")
const clearCredential = ApiClient.mutation(DataSourcesGroup, "clearOrganizationCredential")

/**
 * Exactly one of the two is set, so checking either field tells the type of the other.
 */
export type ApprovalLinkOutcome =
  | { readonly url: string; readonly error: null }
  | { readonly url: null; readonly error: string }

/**
 * The local check and a refused request both end here, so either kind of failure is tracked. A
 * missing tag is tracked as `unknown`, but the message is chosen from the original null. The
 * credentials themselves are left out of the event.
 */
const credentialFailure = (provider: string, action: CredentialAction, errorTag: string | null): ActionOutcome => {
  const reason = errorTag ?? "unknown"
  getAnalytics().trackEvent("datasource.organization_credential.failed", { provider, action, reason })
  return outcomeFailure(credentialErrorMessage(action, errorTag))
}

/** What a connector needs from the organisation: an admin's approval, or the credentials of its own application. */
export const makeOrganizationActions = (registry: AtomRegistry.AtomRegistry) => {
  // Saving and clearing share one key per provider, such as `organization-credential:nooks`, while
  // different providers get different keys.
  const changeCredential = async (provider: string, action: CredentialAction, send: () => Promise<unknown>) => {
    const result = await runWrite(registry, send, { key: `organization-credential:${provider}` })
    return result.ok ? OUTCOME_SUCCESS : credentialFailure(provider, action, errorTagOf(result.error))
  }

  return {
    /** Never cached: each link carries a state of its own. */
    getApprovalLink: async (provider: string): Promise<ApprovalLinkOutcome> => {
      const result = await runWrite(registry, () => fetchApprovalLink({ path: { provider } }))
      // A successful request isn't enough: an address such as `javascript:alert(1)` gives the same
      // failure as a refused request, so callers only ever receive an https link.
      return result.ok && isHttpsUrl(result.value.approvalLink)
        ? { url: result.value.approvalLink, error: null }
        : { url: null, error: APPROVAL_LINK_FAILED_MESSAGE }
    },

    markApprovalRequested: async (provider: string): Promise<ActionOutcome> => {
      // Success says only that the request was recorded. The `requested` state shows once the
      // statuses have been read again.
      const { ok } = await runWrite(registry, () => markRequested({ path: { provider }, reactivityKeys }))
      return ok ? OUTCOME_SUCCESS : outcomeFailure(APPROVAL_REQUEST_FAILED_MESSAGE)
    },

    setOrganizationCredential: async (provider: string, clientId: string, secret: string): Promise<ActionOutcome> => {
      // `Redacted` keeps the secret out of the text when the payload is printed or logged.
      const payload = { clientId, clientSecret: Redacted.make(secret) }
      // The client would refuse to send it with a `ParseError`, which a broken answer gives too.
      if (!Schema.is(OrganizationCredentialInput)(payload)) {
        // Nothing has been sent at this point. The tag is given by hand so that the message speaks
        // of the input: a client id of `"key "`, with its trailing space, is told that spaces
        // aren't allowed.
        return credentialFailure(provider, "save", "HttpApiDecodeError")
      }
      return changeCredential(provider, "save", () => saveCredential({ path: { provider }, payload, reactivityKeys }))
    },

    clearOrganizationCredential: (provider: string): Promise<ActionOutcome> =>
      changeCredential(provider, "clear", () => clearCredential({ path: { provider }, reactivityKeys })),
  }
}
