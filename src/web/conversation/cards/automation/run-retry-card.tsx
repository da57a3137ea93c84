/*
 * Shows a failed automation run and lets the user retry it, or first reconnect the connector that
 * it lacked. A press on reconnect sets a pending flag in an atom shared by run and message id,
 * then starts the connect flow. Once the connection status confirms the connector, an effect
 * clears the flag and starts the retry without another press. The flag has to be set before the
 * flow starts and cleared before the retry does, or a retry could be lost or sent twice.
 */
import { RegistryContext, useAtom } from "@effect/atom-react"
import { Option, Schema } from "effect"
import { use, useEffect, useEffectEvent } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { MessageId, ThreadId } from "#contract/common/identifiers.ts"
import { RunId } from "#web/api/automations/automation-ids.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { retryFailedRun } from "#web/automations/client/start-run.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { connectFailureToast, returningHere } from "../connector/connect-from-card.ts"
import { RunRetryView } from "./automation-card-views.tsx"
import { type RunRetryAction, runRetryButtonState, runRetryFailureCode } from "./run-retry-rules.ts"
import { runRetryStateAtom } from "./run-retry-state.ts"

/**
 * All three ids must decode. A message without a `messageId` or `threadId` gives null below, which
 * disables the button and holds back the automatic retry.
 */
const Identity = Schema.Struct({ runId: RunId, threadId: ThreadId, messageId: MessageId })
const decodeIdentity = Schema.decodeUnknownOption(Identity)

/** A run that no longer exists leaves nothing to retry, so that is no failure. */
const retryRun = async ({ runId, ...payload }: typeof Identity.Type, card: RunRetryAction): Promise<void> => {
  try {
    const run = await retryFailedRun(runId, payload)
    // A run that comes back already ended isn't counted as a retry in analytics, but the card
    // still becomes "retried", since this returns normally.
    if (run.endedAt) return
    const failureCode = runRetryFailureCode(card)
    getAnalytics().trackEvent("automations.ui.retry", { runId, ...(failureCode && { failureCode }), source: "message" })
  } catch (error) {
    // Returning instead of throwing makes the write succeed, so `onSuccess` marks the card as
    // retried and no failure toast appears.
    if (errorTagOf(error) === "AutomationsNotFound") return
    console.warn("automation run rerun failed", { runId, error })
    throw error
  }
}

interface RunRetryCardProps {
  readonly action: RunRetryAction
  /** The message's text. */
  readonly body: string
  readonly messageId?: string | undefined
  readonly threadId?: string | undefined
}

/** An automation's failed run. One that lacked a connector is retried by itself once the user has reconnected that. */
export const RunRetryCard = ({ action, body, messageId, threadId }: RunRetryCardProps) => {
  const registry = use(RegistryContext)
  const { showToast } = useGlobalToast()
  const { connect, statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  // Cards with the same run and message ids share this atom, so a retry in one shows in the other.
  const stateAtom = runRetryStateAtom(`${action.runId}:${action.messageId}`)
  const [state, setState] = useAtom(stateAtom)
  const setReconnectPending = (reconnectPending: boolean) => setState((held) => ({ ...held, reconnectPending }))

  const identity = Option.getOrNull(decodeIdentity({ runId: action.runId, threadId, messageId }))
  const connector = action.kind === "reconnect" ? action.connector : null
  const connected = connector !== null && statusByProvider(connector).connected

  // The assertion on `identity` holds because both callers check it: the button has no press
  // handler without an identity, and `isRetryDue` requires one.
  const retry = useWrite(() => retryRun(identity!, action), {
    failureToast: "Couldn't retry this run",
    onSuccess: () => setState((held) => ({ ...held, retried: true })),
  })

  const reconnect = useWrite(
    (provider: string) => {
      // Set before `connect`, because the flow may leave the page and the stored flag is what
      // resumes the retry afterwards.
      setReconnectPending(true)
      return connect(provider, null, returningHere())
    },
    {
      onSuccess: (outcome, provider) => {
        // Only a reported failure cancels the pending retry. Any other outcome keeps it, and the
        // connection status decides when it is due.
        if (outcome._tag !== "failure") return
        console.warn("automation run reconnect failed", { connector: provider, error: outcome.error })
        setReconnectPending(false)
        showToast(connectFailureToast(provider, outcome.error))
      },
    },
  )

  const isRetryDue =
    state.reconnectPending && connected && !statusUnconfirmed && identity !== null && action.status === "pending"
  const retryOnce = useEffectEvent(() => {
    // The same card may be mounted twice, and the other one may have been first.
    if (!registry.get(stateAtom).reconnectPending) return
    // Cleared before the run starts, so a second mounted card that reaches the check above finds
    // false and stops. If the retry then fails, the button offers a plain retry, as the connector
    // is connected by now.
    setReconnectPending(false)
    void retry.run()
  })
  useEffect(() => {
    if (isRetryDue) retryOnce()
  }, [isRetryDue])

  const { disabled, reconnecting } = runRetryButtonState(action, {
    ...state,
    connected,
    statusUnconfirmed,
    inFlight: retry.isPending || reconnect.isPending,
    hasIdentity: identity !== null,
  })
  // `reconnecting` is true only for the `reconnect` kind, which is also when `connector` is set.
  const press = () => void (reconnecting ? reconnect.run(connector!) : retry.run())

  return (
    <RunRetryView
      action={action}
      body={body}
      retried={state.retried}
      reconnecting={reconnecting}
      displayOf={connectorDisplay}
      onPress={disabled ? undefined : press}
    />
  )
}
