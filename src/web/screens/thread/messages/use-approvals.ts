import { RegistryContext } from "@effect/atom-react"
import { use, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { ApprovalDecision } from "#web/api/actions/approval.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { runWrite, sendOrFind } from "#web/api/hooks/write.ts"
import type { ApprovalDecisionResult, GatedCall } from "#web/api/threads/approval-decision.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { useDataSourceEvents } from "#web/connectors/data-sources/use-data-source-events.ts"
import type { ApprovalOutcome } from "#web/conversation/cards/approval/approval-rules.ts"
import { readStoredCards } from "#web/conversation/engine/agent-requests.ts"
import type { AgentStream } from "#web/conversation/engine/use-agent-stream.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import {
  type ApprovalOutcomes,
  hasPendingApproval,
  isSkillWriteCall,
  shownOutcomes,
  waitsOnUser,
} from "./approval-state.ts"
import { useSkillWriteRefresh } from "./use-skill-write-refresh.ts"

const sendDecision = ApiClient.mutation(ThreadsGroup, "approvalDecision")

const NO_OUTCOMES: ApprovalOutcomes = new Map()

interface Decided extends Pick<ApprovalDecisionResult, "blockedReason" | "missingCapability" | "resolution"> {
  readonly gatedCall: Pick<GatedCall, "connector" | "kind" | "nativeName">
}

const readStoredDecision = async (threadId: string, messageId: string): Promise<Decided | undefined> => {
  const cards = await readStoredCards(threadId, messageId)
  const request = cards.find((card) => card.type === "approval_request")
  if (!request?.resolution) return undefined
  const { blockedReason, connector, kind, missingCapability, nativeName, resolution } = request
  return {
    blockedReason,
    missingCapability,
    resolution,
    gatedCall: { connector, kind, nativeName: nativeName ?? "" },
  }
}

const trackDecision = (messageId: string, decision: ApprovalDecision, { gatedCall, resolution }: Decided): void => {
  const { connector, kind, nativeName } = gatedCall
  if (kind === "native") {
    const saved = decision === "skip" ? "skip" : "save"
    getAnalytics().trackEvent("skill.write.confirmation_decided", { messageId, tool: nativeName, decision: saved })
    return
  }
  const about = { messageId, connector, action: nativeName, trigger: "user", decision, resolution }
  getAnalytics().trackEvent("connector.approval.decided", about)
}

interface ApprovalsOptions {
  readonly threadId: string
  /** All that are shown. */
  readonly messages: ReadonlyArray<DisplayMessage>
  /** The assistant or an in-call action is busy. */
  readonly isBusy: boolean
  readonly agent: Pick<AgentStream, "attachToActiveGeneration" | "isGenerating">
  readonly pendingUserMessageId: string | null
}

/** The tool calls of a thread that wait for the user's consent. */
export const useApprovals = (options: ApprovalsOptions) => {
  const { agent, isBusy, messages, pendingUserMessageId, threadId } = options
  const { attachToActiveGeneration, isGenerating } = agent
  const registry = use(RegistryContext)
  const { showToast } = useGlobalToast()
  const { noteSkillWriteClick, noteSkillWriteDecision } = useSkillWriteRefresh({
    threadId,
    isGenerating,
    pendingUserMessageId,
  })

  const [decided, setDecided] = useState({ threadId, outcomes: NO_OUTCOMES })
  if (decided.threadId !== threadId) setDecided({ threadId, outcomes: NO_OUTCOMES })

  /** Null once the screen has gone: its turn engine has stopped for good. */
  const shownThreadId = useRef<string>(null)
  useLayoutEffect(() => {
    shownThreadId.current = threadId
    return () => void (shownThreadId.current = null)
  }, [threadId])

  const onApprovalDecision = useCallback(
    async (messageId: string, decision: ApprovalDecision): Promise<void> => {
      const storeOutcome = (outcome: ApprovalOutcome) =>
        setDecided((held) =>
          held.threadId === threadId ? { threadId, outcomes: new Map(held.outcomes).set(messageId, outcome) } : held,
        )
      const click = noteSkillWriteClick()
      const send = () => sendDecision({ path: { id: threadId }, payload: { messageId, decision } })
      const result = await runWrite(registry, () =>
        sendOrFind<Decided>(send, () => readStoredDecision(threadId, messageId)),
      )
      if (!result.ok) {
        if (result.isAbandoned) return
        const tag = errorTagOf(result.error)
        if (tag === "ApprovalCheckpointNotFound") return storeOutcome({ kind: "stale" })
        const title =
          tag === "NotConnected"
            ? "That connector is no longer connected. Reconnect it in Settings."
            : "Couldn't apply that decision. Try again."
        showToast({ variant: "error", title })
        throw result.error
      }

      const { blockedReason, gatedCall, missingCapability, resolution } = result.value
      storeOutcome({ kind: "resolved", decision, resolution, blockedReason, missingCapability })
      noteSkillWriteDecision(click, decision !== "skip" && isSkillWriteCall(gatedCall))
      // The call goes on in a turn of its own.
      if (shownThreadId.current === threadId) attachToActiveGeneration()
      trackDecision(messageId, decision, result.value)
    },
    [threadId, registry, showToast, noteSkillWriteClick, noteSkillWriteDecision, attachToActiveGeneration],
  )

  // A connector that is connected or allowed elsewhere lets the paused call go on.
  useDataSourceEvents(attachToActiveGeneration, hasPendingApproval(messages))

  const { outcomes } = decided
  return {
    approvalOutcomes: useMemo(() => shownOutcomes(outcomes, messages), [outcomes, messages]),
    onApprovalDecision,
    isWaitingOnUser: waitsOnUser(messages, outcomes, isBusy),
  }
}
