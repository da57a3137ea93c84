/*
 * Settles tool calls that wait for approval. The held call is looked up by its message, the
 * decision is weighed against the user's current access to the tool, and the resulting verdict is
 * put on the card. A new turn then makes the call or says why it wasn't made. A policy change
 * takes the same path without a decision by the user.
 */
import type { ApprovalRequestAction } from "#web/api/actions/action-records.ts"
import type { ApprovalDecision, ApprovalResolution } from "#web/api/actions/approval.ts"
import type { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { GatedCall } from "#web/api/threads/approval-decision.ts"
import type { Thread } from "../../threads/thread-store.ts"
import { DAY_MINUTES, MINUTE_MS } from "../../time.ts"
import type { World } from "../../world.ts"
import type { Checkpoint } from "../assistant-store.ts"
import { lacksPermission } from "../intents/with-permission.ts"
import { accessTo, type ToolAccess } from "../knowledge/connector-access.ts"
import { generateReply } from "./generate-reply.ts"
import { newTurn } from "./run-turn.ts"
import type { Reply, Turn } from "./turn.ts"

const CHECKPOINT_LIFE_MS = DAY_MINUTES * MINUTE_MS

export interface Verdict extends Pick<
  ApprovalRequestAction,
  "blockedReason" | "decision" | "missingCapability" | "resolvedBy"
> {
  readonly resolution: ApprovalResolution
}

/**
 * Undefined if the checkpoint belongs to another thread, or was held for CHECKPOINT_LIFE_MS or
 * longer. An expired one is ignored here, not deleted.
 */
export const checkpointOf = (world: World, thread: Thread, messageId: string): Checkpoint | undefined => {
  const checkpoint = world.assistant.checkpoints.get(messageId)
  return checkpoint?.threadId === thread.id && world.now() - checkpoint.heldAt < CHECKPOINT_LIFE_MS
    ? checkpoint
    : undefined
}

/** The user's current access to the call's tool. Null for the assistant's own tools or without a connection. */
export const accessFor = (world: World, thread: Thread, { kind, nativeName, provider }: GatedCall) =>
  kind === "native"
    ? null
    : accessTo(world, world.people.byId.get(thread.ownerId)!, provider as ConnectorProvider, nativeName)

/**
 * The order of the checks matters: a skip stays a skip even if the tool is off, and a tool that is
 * off is reported as such even if a capability is missing too. With null access, neither check
 * applies and the call runs.
 */
export const verdictOf = (decision: ApprovalDecision, access: ToolAccess | null): Verdict => {
  const decided = { decision, resolvedBy: "user", blockedReason: null, missingCapability: null } as const
  if (decision === "skip") return { ...decided, resolution: "skip" }
  if (access?.policy === "off") return { ...decided, resolution: "blocked", blockedReason: "policy_off" }
  const missingCapability = access?.missingCapability
  return missingCapability
    ? { ...decided, resolution: "blocked", blockedReason: "capability_missing", missingCapability }
    : { ...decided, resolution: "run" }
}

const replyAfter =
  ({ call, run }: Checkpoint, { missingCapability, resolution }: Verdict) =>
  (turn: Turn): Reply => {
    if (resolution === "run") return run(turn)
    if (resolution === "skip") return { text: `Okay, I didn't ${call.action}.` }
    // Set only when the block is due to a capability, so the last line is left with tools that are
    // turned off.
    if (missingCapability) return { text: lacksPermission(call, missingCapability) }
    return { text: `I didn't ${call.action}, because that tool is now turned off.` }
  }

/** Stores the outcome on the card, and continues with the reply that was waiting for the decision. */
export const resolveApproval = (
  world: World,
  thread: Thread,
  messageId: string,
  checkpoint: Checkpoint,
  verdict: Verdict,
): void => {
  // Deleted before anything else, so that a second decision on the same message finds no
  // checkpoint and the call can't run twice.
  world.assistant.checkpoints.delete(messageId)
  world.threads.changeActions(thread, messageId, (action) =>
    action.type === "approval_request" ? { ...action, ...verdict, status: "completed" } : action,
  )
  const resume = (): void => {
    const running = world.assistant.runningIn(thread.id)
    // Checks again after each wait, because several approvals may wait for the same turn: the
    // first to resume starts a new one, and the next must then wait for that.
    if (running) return void running.ended.then(resume)
    const turn = newTurn(world, thread, "", checkpoint.timeZone)
    generateReply(
      turn,
      replyAfter(checkpoint, verdict),
      { resumesMessageId: messageId },
      world.assistant.switches.takePlan(),
    )
  }
  resume()
}

/** Resolves the pending approvals for tools that the user has meanwhile allowed or turned off in the settings. */
export const resolveByPolicy = (world: World, userId: string): void => {
  // Loops over a copy, because resolveApproval deletes from the map.
  for (const [messageId, { threadId }] of [...world.assistant.checkpoints]) {
    const thread = world.threads.all.find(({ id, ownerId }) => id === threadId && ownerId === userId)
    const checkpoint = thread && checkpointOf(world, thread, messageId)
    if (!checkpoint) continue
    const access = accessFor(world, thread, checkpoint.call)
    if (!access || access.policy === "needs_approval") continue
    const verdict = verdictOf("always_allow", access)
    // The decision passed above only gets verdictOf past its skip check. Null is stored instead,
    // since the user didn't decide on this call. If the policy is now off, the verdict is still
    // "blocked".
    resolveApproval(world, thread, messageId, checkpoint, { ...verdict, decision: null, resolvedBy: "policy_change" })
  }
}
