import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { MessageContent, turnOptions } from "../threads/message-input.ts"

export const SendAgentMessageRequest = Schema.Struct({
  threadId: Schema.String,
  content: MessageContent,
  ...turnOptions,
})
export type SendAgentMessageRequest = typeof SendAgentMessageRequest.Type

/** "give-up" means that the client stopped waiting for a stream that it couldn't recover. */
export const CancelGenerationRequest = Schema.Struct({
  threadId: Schema.String,
  initiator: Schema.optionalKey(Schema.Literals(["user", "give-up"])),
})
export type CancelGenerationRequest = typeof CancelGenerationRequest.Type

export const AgentCancelOutcome = Schema.Literals(["cancelled", "not_active", "unconfirmed"])
export type AgentCancelOutcome = typeof AgentCancelOutcome.Type

export const CancelGenerationResult = Schema.Struct({ outcome: AgentCancelOutcome })
export type CancelGenerationResult = typeof CancelGenerationResult.Type

/** Null when no generation runs for the thread. */
export const ActiveGeneration = Schema.Struct({ generationId: NullableText })
export type ActiveGeneration = typeof ActiveGeneration.Type
