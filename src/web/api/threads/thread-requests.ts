import { Schema } from "effect"
import { defaulted, nonEmptyTextUpTo, NullableText, textUpTo } from "#contract/common/field-kinds.ts"
import { ActionStatus } from "../actions/action-records.ts"
import { ConversationalAction } from "../actions/conversational-action.ts"
import { hasNoNul, isNotBlank, wholeNumberFrom } from "../common/fields.ts"
import { Modality } from "../common/modality.ts"
import { MessageContent, turnOptions } from "./message-input.ts"
import { MessageRole, TokenCounts } from "./message.ts"
import { ThreadStatus } from "./thread.ts"

export const THREAD_TITLE_MAX = 500
export const ANCHOR_IDS_MAX = 100

const CalendarEventId = nonEmptyTextUpTo(1024)

export const CreateThreadRequest = Schema.Struct({
  title: Schema.optionalKey(NullableText),
  content: Schema.optionalKey(MessageContent),
  ...turnOptions,
})
export type CreateThreadRequest = typeof CreateThreadRequest.Type

export const MeetingThreadRequest = Schema.Struct({
  calendarEventId: CalendarEventId,
  title: nonEmptyTextUpTo(1024),
  workspaceId: Schema.optionalKey(NullableText),
})
export type MeetingThreadRequest = typeof MeetingThreadRequest.Type

/** The key is repeated once per id, so an empty list sends nothing. */
export const AnchorParams = Schema.Struct({
  calendarEventId: defaulted(
    Schema.Array(CalendarEventId.check(hasNoNul)).check(Schema.isMaxLength(ANCHOR_IDS_MAX)),
    [],
  ),
})
export type AnchorParams = typeof AnchorParams.Type

export const MessageListParams = Schema.Struct({
  cursor: Schema.optional(Schema.String),
  limit: Schema.optional(Schema.String),
  direction: Schema.optional(Schema.String),
})
export type MessageListParams = typeof MessageListParams.Type

export const ThreadListParams = Schema.Struct({
  ...MessageListParams.fields,
  workspaceId: Schema.optional(Schema.String),
})
export type ThreadListParams = typeof ThreadListParams.Type

export const UpdateThreadRequest = Schema.Struct({
  title: Schema.NullOr(textUpTo(THREAD_TITLE_MAX).check(isNotBlank)),
  status: Schema.optionalKey(ThreadStatus),
})
export type UpdateThreadRequest = typeof UpdateThreadRequest.Type

/** Null moves the thread out of any workspace. */
export const MoveThreadRequest = Schema.Struct({ workspaceId: NullableText })
export type MoveThreadRequest = typeof MoveThreadRequest.Type

const NewToolCall = Schema.Struct({
  id: Schema.String,
  toolName: Schema.String,
  args: Schema.optionalKey(Schema.NullOr(Schema.JsonObject)),
  artifactId: Schema.optionalKey(NullableText),
})

export const CreateMessageRequest = Schema.Struct({
  role: MessageRole,
  content: Schema.String,
  modality: Schema.optionalKey(Modality),
  metadata: Schema.optionalKey(
    Schema.Struct({
      modelUsed: Schema.optionalKey(NullableText),
      tokenUsage: Schema.optionalKey(Schema.NullOr(TokenCounts)),
      finishReason: Schema.optionalKey(NullableText),
      toolCalls: Schema.optionalKey(Schema.NullOr(Schema.Array(NewToolCall))),
      actions: Schema.optionalKey(Schema.NullOr(Schema.Array(ConversationalAction))),
    }),
  ),
})
export type CreateMessageRequest = typeof CreateMessageRequest.Type

export const PatchMessageActionsRequest = Schema.Struct({
  updates: Schema.Array(
    Schema.Struct({
      /** The position in the message's list of actions. */
      actionIndex: wholeNumberFrom(0),
      status: ActionStatus,
      /** The `type` of the action that the caller expects at this position. */
      expectedType: Schema.optionalKey(Schema.String),
    }),
  ),
})
export type PatchMessageActionsRequest = typeof PatchMessageActionsRequest.Type
