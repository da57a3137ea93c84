import { Schema } from "effect"
import { useEffect, useEffectEvent, useState } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import { dataSourceStateMatches, hasDataSourceState } from "#web/connectors/data-sources/stored-flow.ts"
import type { DataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { listenOAuthRelay, type OAuthRelayMessage } from "#web/connectors/oauth/oauth-relay.ts"
import { connectFailureToast, returningHere } from "./connect-from-card.ts"

/** How long a row stays connecting after its popup has reported success, while the code is exchanged. */
export const CONNECT_SETTLE_MS = 15_000

export const suggestionStartedKey = (suggestionId: string, provider: string): string =>
  `connector-suggestion:started:${suggestionId}:${provider}`

/** Credits a connection to the suggestion that began it. In per-tab storage, because the flow may reload the page. */
export const startedMark = (suggestionId: string, provider: string) =>
  storedValue({
    key: suggestionStartedKey(suggestionId, provider),
    schema: Schema.Literal("1"),
    area: "session",
    perUser: true,
  })

interface Attempt {
  /** The consent page has been opened. */
  isAccepted: boolean
  settleTimer?: ReturnType<typeof setTimeout>
}

/** The connections that one suggestion card has begun, followed through their popups. */
export const useConnectAttempts = (suggestionId: string, connect: DataSourceConnections["connect"]) => {
  const { showToast } = useGlobalToast()
  const [connecting, setConnecting] = useState<ReadonlySet<string>>(new Set())
  const [attempts] = useState(() => new Map<string, Attempt>())

  const stopWaiting = (provider: string) => {
    clearTimeout(attempts.get(provider)?.settleTimer)
    setConnecting((held) => new Set([...held].filter((other) => other !== provider)))
  }

  const fail = (provider: string) => {
    startedMark(suggestionId, provider).write(null)
    stopWaiting(provider)
  }

  const start = async (provider: string) => {
    const attempt: Attempt = { isAccepted: false }
    clearTimeout(attempts.get(provider)?.settleTimer)
    attempts.set(provider, attempt)
    setConnecting((held) => new Set(held).add(provider))
    startedMark(suggestionId, provider).write("1")

    const outcome = await connect(provider, null, returningHere())
    if (attempts.get(provider) !== attempt) return
    attempt.isAccepted = outcome._tag === "success"
    if (outcome._tag !== "failure") return
    fail(provider)
    showToast(connectFailureToast(provider, outcome.error))
  }

  const onRelay = useEffectEvent((message: OAuthRelayMessage) => {
    if (message.feature !== "data-source" || !message.provider) return
    const { provider, state } = message
    const attempt = attempts.get(provider)
    // The shell hears the same message, and may have cleared the flow's state already.
    const isForeign = state && hasDataSourceState(provider) && !dataSourceStateMatches(provider, state)
    if (!attempt?.isAccepted || isForeign) return
    if ("error" in message) fail(provider)
    else attempt.settleTimer ??= setTimeout(() => stopWaiting(provider), CONNECT_SETTLE_MS)
  })
  useEffect(() => {
    const stopListening = listenOAuthRelay((message) => onRelay(message))
    return () => {
      stopListening()
      for (const { settleTimer } of attempts.values()) clearTimeout(settleTimer)
    }
  }, [attempts])

  return { connecting, start, stopWaiting }
}
