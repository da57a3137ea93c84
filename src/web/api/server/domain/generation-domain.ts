/*
 * Defines the data that enters a model turn, passes between its tool rounds and comes out at the
 * end. GenerationRequest wraps an AgentContext with the user's message and any assistant and tool
 * messages to continue from, and GenerationPolicy limits rounds and tool use. Tool arguments are
 * text in the model's messages but an object in GenerationToolCall. A ToolResult is wrapped in a
 * ToolCallResult, and those are gathered in ResponseMetadata.
 */
import { Effect, Schema } from "effect"
import { defaulted, NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { ConversationalAction } from "../../actions/conversational-action.ts"
import { apiError } from "../../common/api-error.ts"
import { ToolGroup, ToolPolicy } from "../../connectors/tool-policy.ts"
import { ConnectorSourceRef, MessageRole, TokenCounts } from "../../threads/message.ts"
import { ArtifactRef } from "../../agent/agent-stream-event.ts"

/** A default for creating a context. When one is decoded, every field must be present. */
const whenNotGiven = <S extends Schema.Top & Schema.WithoutConstructorDefault>(schema: S, value: S["~type.make.in"]) =>
  schema.pipe(Schema.withConstructorDefault(Effect.succeed(value)))

/**
 * The identifier names the schema wherever Effect reports or exports it, and it differs from the
 * exported constant. Renaming the constant therefore leaves that name unchanged.
 */
export const AgentUserProfile = Schema.Struct({
  name: NullableText,
  role: NullableText,
  company: NullableText,
}).annotate({ identifier: "UserProfile" })
export type AgentUserProfile = typeof AgentUserProfile.Type

/**
 * The two flags may be left out but can't be present as undefined, so build a segment without the
 * key when the value is unknown.
 */
export const AgentTranscriptSegment = Schema.Struct({
  speaker: Schema.String,
  text: Schema.String,
  timestamp: Schema.Date,
  fromUser: Schema.optionalKey(Schema.Boolean),
  inProgress: Schema.optionalKey(Schema.Boolean),
}).annotate({ identifier: "TranscriptSegment" })
export type AgentTranscriptSegment = typeof AgentTranscriptSegment.Type

export const AgentTranscriptWindow = Schema.Struct({
  segments: Schema.Array(AgentTranscriptSegment),
  sessionId: Schema.String,
  detectedEntities: Schema.Array(Schema.String),
}).annotate({ identifier: "TranscriptWindow" })
export type AgentTranscriptWindow = typeof AgentTranscriptWindow.Type

/**
 * The connectorTool key is present just for tools that come from a connector, so its absence is
 * the way to recognise the others. The reachesOpenWeb flag is the one that ToolClassBudget refers
 * to by name.
 */
export const ToolDefinition = Schema.Struct({
  name: Schema.String,
  description: Schema.String,
  parameters: Schema.JsonObject,
  progressLabel: Schema.optionalKey(Schema.String),
  reachesOpenWeb: defaulted(Schema.Boolean, false),
  traceRedacted: defaulted(Schema.Boolean, false),
  connectorTool: Schema.optionalKey(
    Schema.Struct({
      provider: Schema.String,
      nativeName: Schema.String,
      group: ToolGroup,
      mutating: Schema.Boolean,
      effectivePolicy: Schema.optionalKey(ToolPolicy),
    }),
  ),
})
export type ToolDefinition = typeof ToolDefinition.Type

/**
 * The arguments are the JSON text, not the parsed value: a search call holds the string
 * {"query":"x"} here, and needs parsing before it fits the arguments of a GenerationToolCall.
 */
const ModelToolCall = Schema.Struct({
  id: Schema.String,
  type: Schema.Literal("function"),
  function: Schema.Struct({ name: Schema.String, arguments: Schema.String }),
})

/**
 * One shape serves each role, so the schema does not tie toolCalls to the assistant or toolCallId
 * to a tool message. Code that builds messages has to keep those pairs right itself.
 */
export const ModelMessage = Schema.Struct({
  role: MessageRole,
  content: NullableText,
  toolCalls: Schema.optionalKey(Schema.Array(ModelToolCall)),
  toolCallId: Schema.optionalKey(Schema.String),
  images: Schema.optionalKey(Schema.Array(Schema.Struct({ url: Schema.String }))),
  traceRedacted: Schema.optionalKey(Schema.Boolean),
})
export type ModelMessage = typeof ModelMessage.Type

/**
 * The constructor defaults apply when a context is made in code: leave out userTimezone and it
 * becomes UTC. Decoding the same object without that key fails, so a serialized context must carry
 * the defaulted values too. Fields without a default, such as goal, have to be given even when
 * they are null.
 */
export const AgentContext = Schema.Struct({
  threadId: Schema.String,
  workspaceId: NullableText,
  workspaceName: whenNotGiven(NullableText, null),
  systemPrompt: Schema.String,
  threadHistory: Schema.Array(ModelMessage),
  userProfile: AgentUserProfile,
  availableTools: Schema.Array(ToolDefinition),
  liveCallContext: Schema.NullOr(AgentTranscriptWindow),
  injectedContent: Schema.NullOr(Schema.Array(Schema.String)),
  currentDateTime: Schema.Date,
  userTimezone: whenNotGiven(Schema.String, "UTC"),
  userLocale: whenNotGiven(Schema.String, "en-US"),
  timezoneFallback: whenNotGiven(Schema.Boolean, false),
  goal: NullableText,
  contributedBlocks: whenNotGiven(
    Schema.Array(Schema.Struct({ label: Schema.String, content: Schema.String, position: Schema.Finite })),
    [],
  ),
  memoryContext: whenNotGiven(NullableText, null),
  transcript: Schema.Array(ModelMessage),
})
export type AgentContext = typeof AgentContext.Type

export const ContinuationToolCall = Schema.Struct({ id: Schema.String, name: Schema.String, arguments: Schema.String })
export type ContinuationToolCall = typeof ContinuationToolCall.Type

/**
 * System and user messages are ruled out by the narrowed role. Here toolCalls and toolCallId must
 * be present and may be null, whereas ModelMessage leaves the keys out, so converting between the
 * two means turning null into an absent key or back. The providerState key can be absent, null or
 * text.
 */
export const ContinuationMessage = Schema.Struct({
  role: MessageRole.pick(["assistant", "tool"]),
  content: NullableText,
  toolCalls: Schema.NullOr(Schema.Array(ContinuationToolCall)),
  toolCallId: NullableText,
  providerState: Schema.optionalKey(NullableText),
})
export type ContinuationMessage = typeof ContinuationMessage.Type

/**
 * The type field selects the member, and only json_schema carries a schema. Asking for json_object
 * therefore promises nothing about which keys come back.
 */
export const ResponseFormat = Schema.Union([
  Schema.Struct({ type: Schema.Literal("text") }),
  Schema.Struct({ type: Schema.Literal("json_object") }),
  Schema.Struct({
    type: Schema.Literal("json_schema"),
    jsonSchema: Schema.Struct({
      name: Schema.String,
      description: Schema.optionalKey(Schema.String),
      schema: Schema.JsonObject,
      strict: Schema.optionalKey(Schema.Boolean),
    }),
  }),
])
export type ResponseFormat = typeof ResponseFormat.Type

/**
 * An empty userMessage is valid, which lets a request rest on its continuation messages alone. The
 * optional settings are left out, not set to null, when the caller has no preference.
 */
export const GenerationRequest = Schema.Struct({
  context: AgentContext,
  userMessage: defaulted(Schema.String, ""),
  continuationMessages: defaulted(Schema.Array(ContinuationMessage), []),
  responseFormat: Schema.optionalKey(ResponseFormat),
  model: Schema.optionalKey(Schema.String),
  maxOutputTokens: Schema.optionalKey(Schema.Finite),
  reasoningEffort: Schema.optionalKey(Schema.Literals(["none", "low", "medium", "high"])),
})
export type GenerationRequest = typeof GenerationRequest.Type

/**
 * The literal is the name of a flag on ToolDefinition, so a budget counts the tools that have that
 * flag set. Renaming the flag means changing this literal as well, because nothing links the two
 * in the types.
 */
export const ToolClassBudget = Schema.Struct({
  classifiedBy: Schema.Literal("reachesOpenWeb"),
  maxInvocationsPerTurn: Schema.Finite,
  /** Told to the model once the budget is used up. */
  exhaustedGuidance: Schema.String,
})
export type ToolClassBudget = typeof ToolClassBudget.Type

/**
 * The rounds limit and the class budgets are separate limits: a turn may have rounds left after
 * the budget for one class of tools is spent.
 */
export const GenerationPolicy = Schema.Struct({
  maxToolCallRounds: Schema.Finite,
  toolClassBudgets: Schema.Array(ToolClassBudget),
  replySurface: defaulted(Schema.Literals(["written", "spoken"]), "written"),
})
export type GenerationPolicy = typeof GenerationPolicy.Type

export const GenerationTokenUsage = Schema.Struct({ ...TokenCounts.fields, cachedInputTokens: Schema.Finite }).annotate(
  { identifier: "TokenUsage" },
)
export type GenerationTokenUsage = typeof GenerationTokenUsage.Type

/**
 * Arguments must already be a JSON object here, so text that parses to an array or a bare number
 * does not fit.
 */
export const GenerationToolCall = Schema.Struct({
  id: Schema.String,
  name: Schema.String,
  arguments: Schema.JsonObject,
}).annotate({ identifier: "ToolCall" })
export type GenerationToolCall = typeof GenerationToolCall.Type

/**
 * The first group of nullable fields must be given even when a tool has nothing to report, while
 * the fields with a fallback may be omitted. A plain text answer still has to state null for
 * actions, artifacts and citations.
 */
export const ToolResult = Schema.Struct({
  content: Schema.String,
  presentation: Schema.Literals(["action", "context"]),
  actions: Schema.NullOr(Schema.Array(ConversationalAction)),
  artifactId: NullableText,
  artifactKind: NullableText,
  artifactTitle: NullableText,
  citations: Schema.NullOr(Schema.Array(Schema.String)),
  sourceRefs: nullWhenAbsent(Schema.Array(ConnectorSourceRef)),
  traceRedacted: defaulted(Schema.Boolean, false),
  connectorProviders: defaulted(Schema.Array(Schema.String), []),
  /** The call changed which tools the thread offers. */
  toolSurfaceChanged: defaulted(Schema.Boolean, false),
})
export type ToolResult = typeof ToolResult.Type

/**
 * An artifactId exists both here and inside the result, and the schema does not require them to
 * agree. A held call still needs a complete result, since that field is not optional.
 */
export const ToolCallResult = Schema.Struct({
  id: Schema.String,
  toolName: Schema.String,
  arguments: Schema.JsonObject,
  result: ToolResult,
  artifactId: NullableText,
  /** The call was held for the user's approval. */
  gateBlocked: defaulted(Schema.Boolean, false),
})
export type ToolCallResult = typeof ToolCallResult.Type

/**
 * These tool calls are finished ones, each with its result, unlike the bare calls found in
 * messages.
 */
export const ResponseMetadata = Schema.Struct({
  tokenUsage: GenerationTokenUsage,
  modelUsed: Schema.String,
  finishReason: Schema.String,
  toolCalls: Schema.Array(ToolCallResult),
  actions: Schema.NullOr(Schema.Array(ConversationalAction)),
  artifacts: Schema.Array(ArtifactRef),
  providerState: Schema.optionalKey(NullableText),
  traceId: NullableText,
})
export type ResponseMetadata = typeof ResponseMetadata.Type

export class GenerationFailed extends apiError<GenerationFailed>()("GenerationFailed", 500) {}

export class ToolExecutionFailed extends apiError<ToolExecutionFailed>()("ToolExecutionFailed", 500) {}

export class NoActiveGeneration extends apiError<NoActiveGeneration>()("NoActiveGeneration", 409) {}

/**
 * This error and StreamingError have no fields and declare no HTTP status, unlike the three above,
 * so code that sends them to a client has to choose a response itself.
 */
export class MetadataResolutionFailed extends Schema.TaggedError<MetadataResolutionFailed>()(
  "MetadataResolutionFailed",
  {},
) {}

export class StreamingError extends Schema.TaggedError<StreamingError>()("StreamingError", {}) {}
