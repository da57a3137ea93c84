/*
 * Serves the cards of a reply: changing their status, deciding on a held tool call, and listing
 * the connectors a thread has used. Each endpoint first checks that the thread is the caller's. A
 * decision goes from the checkpoint to the caller's access and then to a verdict, which
 * `resolveApproval` applies; a refusal before that point returns without resolving the request.
 */
import { Effect } from "effect"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import {
  ApprovalCheckpointNotFound,
  ApprovalDecisionUnsupported,
  MessageNotFound,
} from "#web/api/threads/thread-errors.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { notConnected } from "../../connectors/own-connections.ts"
import { serve } from "../../serving.ts"
import { ownThread } from "../../threads/own-threads.ts"
import { accessFor, checkpointOf, resolveApproval, verdictOf } from "../turns/approvals.ts"

export const messageNotFound = new MessageNotFound({ message: "There is no such message." })

/** The user's actions on the cards of a reply. */
export const messageHandlers = serve(ThreadsGroup, ({ world }) => ({
  patchMessageActions: Effect.fnUntraced(function* ({ params, payload }) {
    const thread = yield* ownThread(world, params.id)
    // An update for another type of action is ignored; the response shows the caller that nothing has changed.
    const patch = (action: ConversationalAction, index: number): ConversationalAction => {
      // If several updates name the same action, the last one wins. An update without
      // `expectedType` fits any type.
      const update = payload.updates.findLast(
        ({ actionIndex, expectedType = action.type }) => actionIndex === index && expectedType === action.type,
      )
      if (!update || !("status" in action)) return action
      // Settling the card here also discards the held call, so that it can't be approved
      // afterwards.
      if (action.type === "approval_request" && update.status !== "pending")
        world.assistant.checkpoints.delete(params.messageId)
      return { ...action, status: update.status }
    }
    const message = world.threads.changeActions(thread, params.messageId, patch)
    if (!message) return yield* messageNotFound
    return { ...message, threadId: thread.id, organizationId: (yield* world.people.caller).organizationId }
  }),

  approvalDecision: Effect.fnUntraced(function* ({ params, payload: { decision, messageId } }) {
    const thread = yield* ownThread(world, params.id)
    const checkpoint = checkpointOf(world, thread, messageId)
    if (!checkpoint) return yield* new ApprovalCheckpointNotFound({ message: "This request is no longer pending." })
    const { call } = checkpoint
    if (call.kind === "native" && decision === "always_allow") {
      return yield* new ApprovalDecisionUnsupported({ message: "Each change of this kind must be confirmed." })
    }
    const access = accessFor(world, thread, call)
    if (call.kind === "connector" && !access && decision !== "skip") return yield* notConnected

    // The verdict can be `blocked` even for `allow_once`, if the connection lacks a permission, so
    // the steps below look at `resolution` and not just at the decision.
    const verdict = verdictOf(decision, access)
    resolveApproval(world, thread, messageId, checkpoint, verdict)
    // After `resolveApproval`, because a change of policy resolves the pending cards itself.
    if (decision === "always_allow" && verdict.resolution === "run") {
      // The connection exists: native calls with `always_allow` and connector calls without access
      // were refused above.
      const connection = world.connectors.connectionOf(yield* world.people.caller, call.provider as ConnectorProvider)!
      world.connectors.setPolicy(connection, [{ name: call.nativeName, group: call.group }], "always_allow")
    }
    const { blockedReason, missingCapability, resolution } = verdict
    return {
      decision,
      resolution,
      blockedReason,
      missingCapability,
      effectivePolicyAtDecision: access?.policy ?? null,
      gatedCall: call,
    }
  }),

  listConsultedConnectors: ({ params }) =>
    Effect.map(ownThread(world, params.id), ({ messages }) => {
      const uses = messages.flatMap(({ createdAt, sourceRefs, toolCalls }) => {
        // `mcp__gmail__create_draft` yields `gmail`, because the lazy group stops at the next
        // double underscore. Tool names without the prefix yield nothing.
        const called = (toolCalls ?? []).flatMap(({ toolName }) => /^mcp__(.+?)__/.exec(toolName)?.[1] ?? [])
        return [...(sourceRefs ?? []).map(({ provider }) => provider), ...called].map(
          (provider) => [provider, createdAt] as const,
        )
      })
      // A repeated key keeps its first position but takes the last value. Uses of gmail at 9:00,
      // slack at 9:05 and gmail at 9:10 give gmail with 9:10, then slack with 9:05.
      return { items: Array.from(new Map(uses), ([provider, lastAccessedAt]) => ({ provider, lastAccessedAt })) }
    }),
}))
