/*
 * Declares the schemas and derived types for threads, their messages, and the filters, updates and
 * pages used to list them. Messages are built in layers: metadata holds tool calls, token usage
 * and sources, a new message wraps that metadata, and a stored message adds its id, organization,
 * thread and creation date. Several fields declare a default or a null for missing input, so that
 * readers needn't tell an old or sparse value from an empty one.
 */
import { Schema } from "effect"
import { defaulted, NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { MessageId, OrganizationId, ThreadId, UserId, WorkspaceId } from "#contract/common/identifiers.ts"
import { ConversationalAction } from "../../actions/conversational-action.ts"
import { apiError } from "../../common/api-error.ts"
import { wholeNumberBetween } from "../../common/fields.ts"
import { Modality } from "../../common/modality.ts"
import { CursorPage } from "../../common/pages.ts"
import { MessageAttachmentInput } from "../../threads/message-input.ts"
import {
  ConnectorSourceRef,
  MessageAttachment,
  MessageRole,
  MessageToolCallWire,
  PostedByWire,
  TokenCounts,
} from "../../threads/message.ts"
import { ThreadStatus } from "../../threads/thread.ts"

export const ThreadSource = Schema.Literals(["web", "chat_mention", "automation_run"])
export type ThreadSource = typeof ThreadSource.Type

export const TitleSource = Schema.Literals(["user", "calendar", "observed", "llm", "none"])
export type TitleSource = typeof TitleSource.Type

export const MessageOrigin = Schema.Literals([
  "on-call-action",
  "meeting-companion-card",
  "context-removal",
  "live-call-suggestion",
  "seeded-greeting",
  "thread-move",
  "automation-run",
])
export type MessageOrigin = typeof MessageOrigin.Type

export const InvocationType = Schema.Literals(["passive", "proactive"])
export type InvocationType = typeof InvocationType.Type

export const PageDirection = Schema.Literals(["forward", "backward"])
export type PageDirection = typeof PageDirection.Type

/**
 * For `toolSet`, null and an empty array are different values and both are accepted, so callers
 * shouldn't merge them. `lastMessageAt` is left out rather than null when there is no date.
 */
export const Thread = Schema.Struct({
  id: ThreadId,
  organizationId: OrganizationId,
  title: Schema.String,
  titleSource: Schema.NullOr(TitleSource),
  userId: UserId,
  workspaceId: Schema.NullOr(WorkspaceId),
  toolSet: Schema.NullOr(Schema.Array(Schema.String)),
  status: ThreadStatus,
  source: defaulted(ThreadSource, "web"),
  externalKey: nullWhenAbsent(Schema.String),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
  lastMessageAt: Schema.optionalKey(Schema.Date),
})
export type Thread = typeof Thread.Type

/**
 * Extends the wire form of a tool call. A call that arrives without `traceRedacted` or
 * `connectorProviders` falls back to false and an empty list.
 */
export const ToolCall = Schema.Struct({
  ...MessageToolCallWire.fields,
  artifactId: NullableText,
  result: NullableText,
  artifactKind: nullWhenAbsent(Schema.String),
  artifactTitle: nullWhenAbsent(Schema.String),
  sourceRefs: nullWhenAbsent(Schema.Array(ConnectorSourceRef)),
  traceRedacted: defaulted(Schema.Boolean, false),
  connectorProviders: defaulted(Schema.Array(Schema.String), []),
})
export type ToolCall = typeof ToolCall.Type

/**
 * A missing `cachedInputTokens` means that no figure was given, which differs from a reported 0.
 */
export const TokenUsage = Schema.Struct({ ...TokenCounts.fields, cachedInputTokens: Schema.optionalKey(Schema.Finite) })
export type TokenUsage = typeof TokenUsage.Type

export const Source = Schema.Struct({ type: Schema.String, id: Schema.String })
export type Source = typeof Source.Type

export const PostedBy = Schema.Struct({ ...PostedByWire.fields, postedAt: Schema.Date })
export type PostedBy = typeof PostedBy.Type

/**
 * `tokenUsage`, `toolCalls` and `actions` may be null, but their keys must be present. The fields
 * from `sources` down are declared with nullWhenAbsent instead, so a writer that has nothing to
 * say about them may omit them.
 */
export const MessageMetadata = Schema.Struct({
  modelUsed: NullableText,
  tokenUsage: Schema.NullOr(TokenUsage),
  finishReason: NullableText,
  toolCalls: Schema.NullOr(Schema.Array(ToolCall)),
  actions: Schema.NullOr(Schema.Array(ConversationalAction)),
  sources: nullWhenAbsent(Schema.Array(Source)),
  agentContext: nullWhenAbsent(Schema.String),
  invocationType: nullWhenAbsent(InvocationType),
  attachments: nullWhenAbsent(Schema.Array(MessageAttachment)),
  origin: nullWhenAbsent(MessageOrigin),
  resumesMessageId: nullWhenAbsent(MessageId),
  postedBy: nullWhenAbsent(PostedBy),
})
export type MessageMetadata = typeof MessageMetadata.Type

export const NewMessage = Schema.Struct({
  id: Schema.optionalKey(MessageId),
  role: MessageRole,
  content: Schema.String,
  modality: Modality,
  metadata: MessageMetadata,
})
export type NewMessage = typeof NewMessage.Type

/**
 * The required `id` must come after the spread: it replaces the optional one from NewMessage. With
 * the order reversed, a stored message could lack an id.
 */
export const Message = Schema.Struct({
  ...NewMessage.fields,
  id: MessageId,
  organizationId: OrganizationId,
  threadId: ThreadId,
  createdAt: Schema.Date,
})
export type Message = typeof Message.Type

/**
 * `status` is left out to say nothing about it; passing undefined explicitly isn't accepted by an
 * optional key.
 */
export const ThreadUpdate = Schema.Struct({ title: NullableText, status: Schema.optionalKey(ThreadStatus) })
export type ThreadUpdate = typeof ThreadUpdate.Type

/**
 * A caller has to state `workspaceId`, if only as null, while `source` may be omitted.
 */
export const ThreadListFilters = Schema.Struct({
  workspaceId: Schema.NullOr(WorkspaceId),
  source: Schema.optionalKey(ThreadSource),
})
export type ThreadListFilters = typeof ThreadListFilters.Type

export const CursorPagination = Schema.Struct({
  cursor: NullableText,
  limit: wholeNumberBetween(1, 100),
  direction: PageDirection,
})
export type CursorPagination = typeof CursorPagination.Type

/**
 * Threads and messages go through the same CursorPage wrapper, so both kinds of page have the same
 * shape around their items.
 */
export const PaginatedThreads = CursorPage(Thread)
export type PaginatedThreads = typeof PaginatedThreads.Type

export const PaginatedMessages = CursorPage(Message)
export type PaginatedMessages = typeof PaginatedMessages.Type

/**
 * The two lists are independent: nothing ties a provider to the tool name at the same index, and
 * their lengths may differ.
 */
export const ToolCallActivity = Schema.Struct({
  createdAt: Schema.Date,
  toolNames: Schema.Array(Schema.String),
  sourceRefProviders: Schema.Array(Schema.String),
})
export type ToolCallActivity = typeof ToolCallActivity.Type

export const UserMessage = Schema.Struct({
  content: Schema.String,
  modality: Modality,
  attachments: nullWhenAbsent(Schema.Array(MessageAttachmentInput)),
})
export type UserMessage = typeof UserMessage.Type

/**
 * This error and ThreadNotArchived carry HTTP status 409 (Conflict). The two tagged errors below
 * carry no status, so code that answers a request must map them itself.
 */
export class ThreadArchived extends apiError<ThreadArchived>()("ThreadArchived", 409) {}

export class ThreadNotArchived extends apiError<ThreadNotArchived>()("ThreadNotArchived", 409) {}

/**
 * Both fields are plain strings, so the error can also report a source outside ThreadSource.
 */
export class ThreadSourceAnchorMismatch extends Schema.TaggedError<ThreadSourceAnchorMismatch>()(
  "ThreadSourceAnchorMismatch",
  { source: Schema.String, anchorKind: Schema.String },
) {}

export class ThreadNotProvisioned extends Schema.TaggedError<ThreadNotProvisioned>()("ThreadNotProvisioned", {}) {}
