/*
 * Decides how a user's authorization ends and carries that out. The checks run in a fixed order:
 * provider, error, missing code or state, a bounce to another origin, a relay to the opener, and
 * only then an exchange in this tab. Each path answers with a `CallbackEnding` for the callback
 * page.
 */
import { connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import type { CallbackParams } from "#web/base/oauth-callback.ts"
import { pageOrigin } from "#web/base/page-origin.ts"
import {
  callbackErrorMessage,
  CONNECTION_NOT_COMPLETED_MESSAGE,
  relayedMessage,
  sentToDesktopMessage,
} from "../oauth/callback-messages.ts"
import { originFromState, resolveOAuthBounce } from "../oauth/oauth-bounce.ts"
import { broadcastOAuthResult, isOAuthPopupWithOpener, postOAuthRelay } from "../oauth/oauth-relay.ts"
import { CONNECTORS_SETTINGS_PATH } from "../oauth/return-path.ts"
import { type CallbackEnding, failed, received, WAITING } from "../oauth/use-oauth-return.ts"
import { getReturnPath } from "./stored-flow.ts"
import type { DataSourceConnections } from "./use-data-source-connections.ts"

/** Takes a user's authorization to where its flow began: another origin, the tab that opened this one, or this tab. */
export const finishDataSourceReturn = async (
  provider: string | null,
  { code, error, iss, state }: CallbackParams,
  completeConnection: DataSourceConnections["completeConnection"],
): Promise<CallbackEnding> => {
  if (!provider) return failed("Unsupported data source.")
  if (error) {
    if (!isOAuthPopupWithOpener()) return failed(callbackErrorMessage(error))
    // The opener learns of the error, with a null state if none came back, and this window waits
    // instead of showing the failure itself.
    postOAuthRelay({ feature: "data-source", provider, error, state: state || null })
    return WAITING
  }
  if (!code || !state) return failed(CONNECTION_NOT_COMPLETED_MESSAGE)

  const label = connectorProviderLabel(provider)
  // The bounce comes before the relay and the exchange, because session storage belongs to one
  // origin: the state and code verifier can be read only where the flow began.
  const bounce = resolveOAuthBounce({
    encodedOrigin: originFromState(state),
    currentOrigin: pageOrigin(),
    callbackRoute: `auth/data-sources/${provider}/callback`,
    forwardParams: new URLSearchParams({ code, state, ...(iss && { iss }) }),
    logLabel: "data-source OAuth callback",
    logAnnotations: { provider },
  })
  if (bounce.kind === "reject") return failed(CONNECTION_NOT_COMPLETED_MESSAGE)
  if (bounce.kind === "bounce") {
    window.location.assign(bounce.url)
    return bounce.isDesktop ? received(sentToDesktopMessage(label)) : WAITING
  }

  const returned = { provider, code, state, issuer: iss || null }
  if (isOAuthPopupWithOpener()) {
    postOAuthRelay({ feature: "data-source", ...returned })
    return received(relayedMessage(label))
  }
  const outcome = await completeConnection(returned)
  if (outcome._tag === "failure") return failed(outcome.error)
  // `getReturnPath` also deletes the path, so it is called only once the connection has succeeded.
  if (outcome._tag === "success") return { kind: "leave", returnPath: getReturnPath(provider) }
  // This may be a popup after all: a consent page with a Cross-Origin-Opener-Policy cuts it off from its opener.
  broadcastOAuthResult({ feature: "data-source", ...returned })
  // A pending outcome doesn't touch the stored return path, which stays for a tab that does finish
  // the flow.
  return { kind: "leave", returnPath: CONNECTORS_SETTINGS_PATH }
}
