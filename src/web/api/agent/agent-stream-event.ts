import { Schema } from "effect"
import { defaulted, NullableText } from "#contract/common/field-kinds.ts"
import { TolerantActionList } from "../actions/conversational-action.ts"
import { TokenCounts } from "../threads/message.ts"

export const ArtifactRef = Schema.Struct({ id: Schema.String, kind: Schema.String, title: Schema.String })
export type ArtifactRef = typeof ArtifactRef.Type

const GenerationStartedEvent = Schema.TaggedStruct("generation_started", {})

/** The next piece of the reply. */
const TokenEvent = Schema.TaggedStruct("token", { content: Schema.String })

/** A tool call begins. `label` is what the screen shows while it runs. */
export const WorkStartEvent = Schema.TaggedStruct("work_start", {
  id: Schema.String,
  name: Schema.String,
  label: Schema.optionalKey(Schema.String),
})
export type WorkStartEvent = typeof WorkStartEvent.Type

/** `providers` are the connectors that the step used. */
export const WorkEndEvent = Schema.TaggedStruct("work_end", {
  id: Schema.String,
  providers: Schema.optionalKey(Schema.Array(Schema.String)),
})
export type WorkEndEvent = typeof WorkEndEvent.Type

export const MetadataEvent = Schema.TaggedStruct("metadata", {
  modelUsed: Schema.String,
  finishReason: Schema.String,
  tokenUsage: Schema.Struct({ ...TokenCounts.fields, cachedInputTokens: defaulted(Schema.Finite, 0) }),
  artifacts: Schema.Array(ArtifactRef),
  actions: Schema.optionalKey(Schema.NullOr(TolerantActionList)),
  traceId: NullableText,
})
export type MetadataEvent = typeof MetadataEvent.Type

/**
 * A generation's last event. A stream that ends without one was interrupted. "producer_lost" means that the backend
 * lost the process that generated the reply.
 */
export const TerminalAgentEvent = Schema.Union([
  Schema.TaggedStruct("completed", {}),
  Schema.TaggedStruct("failed", {
    reason: Schema.String,
    code: Schema.optionalKey(Schema.Literals(["provider_error", "producer_lost"])),
    retryable: Schema.optionalKey(Schema.Literal(false)),
  }),
  Schema.TaggedStruct("canceled", { code: Schema.optionalKey(Schema.Literal("producer_lost")) }),
])
export type TerminalAgentEvent = typeof TerminalAgentEvent.Type

export const AgentStreamEvent = Schema.Union([
  GenerationStartedEvent,
  TokenEvent,
  WorkStartEvent,
  WorkEndEvent,
  MetadataEvent,
  ...TerminalAgentEvent.members,
])
export type AgentStreamEvent = typeof AgentStreamEvent.Type
