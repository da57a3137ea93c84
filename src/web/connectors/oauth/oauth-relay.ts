import { Schema } from "effect"
import { PROVIDER_SLUG_PATTERN } from "#contract/shell/navigation.ts"
import { sameTabFallback } from "./oauth-window.ts"

const OAUTH_RELAY_CHANNEL = "orvo-oauth-relay"
export const OAUTH_RELAY_CLOSE_DELAY_MS = 100

const Slug = Schema.String.check(Schema.isPattern(PROVIDER_SLUG_PATTERN))
const grant = { code: Schema.NonEmptyString, state: Schema.NonEmptyString }

export const OAuthRelayMessage = Schema.Union([
  Schema.Struct({
    feature: Schema.Literal("data-source"),
    provider: Slug,
    issuer: Schema.NullOr(Schema.String),
    ...grant,
  }),
  Schema.Struct({ feature: Schema.Literal("google"), ...grant }),
  Schema.Struct({ feature: Schema.Literal("chat"), ...grant }),
  Schema.Struct({
    feature: Schema.Literal("data-source"),
    provider: Schema.NullOr(Slug),
    error: Schema.NonEmptyString,
    state: Schema.optional(Schema.NullOr(Schema.String)),
  }),
])
export type OAuthRelayMessage = typeof OAuthRelayMessage.Type

const decodeMessage = Schema.decodeUnknownOption(OAuthRelayMessage)

const openChannel = () => (typeof BroadcastChannel === "undefined" ? null : new BroadcastChannel(OAUTH_RELAY_CHANNEL))

export const isOAuthPopupWithOpener = (): boolean => {
  const opener = globalThis.window?.opener as Window | null | undefined
  return Boolean(opener) && opener !== window && opener?.closed !== true && sameTabFallback.read() === null
}

/** Reaches every tab of this origin. Only the one that holds the flow's state acts on it. */
export const broadcastOAuthResult = (result: OAuthRelayMessage): void => {
  const channel = openChannel()
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- a broadcast channel has only its own origin
  channel?.postMessage({ provider: null, ...result })
  channel?.close()
}

/** Passes a popup's result on to the tab that opened it, and closes the popup. */
export const postOAuthRelay = (result: OAuthRelayMessage): void => {
  broadcastOAuthResult(result)
  setTimeout(() => window.close(), OAUTH_RELAY_CLOSE_DELAY_MS)
}

/** Returns the function that stops listening. */
export const listenOAuthRelay = (handler: (message: OAuthRelayMessage) => void): (() => void) => {
  const channel = openChannel()
  channel?.addEventListener("message", ({ data }) => {
    const message = decodeMessage(data)
    if (message._tag === "Some") handler(message.value)
  })
  return () => channel?.close()
}
