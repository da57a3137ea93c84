import { Schema } from "effect"
import { defaulted } from "#contract/common/field-kinds.ts"
import { MessageId, ThreadId } from "#contract/common/identifiers.ts"
import { base64UrlTextUpTo, wholeNumberBetween } from "../common/fields.ts"
import { AutomationId } from "./automation-ids.ts"
import { AutomationTriggerInput } from "./automation-trigger.ts"
import { PostTarget } from "./automation.ts"

// Names and instructions have no limits here: the backend refuses them with a reason that the editor can show.

export const AutomationCreate = Schema.Struct({
  name: Schema.optionalKey(Schema.String),
  instructions: Schema.String,
  trigger: AutomationTriggerInput,
  postTarget: PostTarget,
  originThreadId: Schema.optionalKey(ThreadId),
  connectors: defaulted(Schema.Array(Schema.String), []),
  requiredConnectors: Schema.optionalKey(Schema.Array(Schema.String)),
  templateId: Schema.optionalKey(Schema.String),
  source: Schema.Literals(["page", "modal"]),
})
export type AutomationCreate = typeof AutomationCreate.Type

export const AutomationChange = Schema.Struct({
  name: Schema.optionalKey(Schema.String),
  instructions: Schema.optionalKey(Schema.String),
  trigger: Schema.optionalKey(AutomationTriggerInput),
  postTarget: Schema.optionalKey(PostTarget),
  originThreadId: Schema.optionalKey(ThreadId),
  connectors: Schema.optionalKey(Schema.Array(Schema.String)),
  requiredConnectors: Schema.optionalKey(Schema.Array(Schema.String)),
})
export type AutomationChange = typeof AutomationChange.Type

/** A click on the automation's card in a message. */
export const AutomationCardAction = Schema.Struct({
  threadId: ThreadId,
  messageId: MessageId,
  action: Schema.Literals(["turn_on", "turn_off", "skip", "delete"]),
  templateId: Schema.optionalKey(Schema.String),
  adjustments: Schema.optionalKey(Schema.Record(Schema.String, Schema.Int)),
  connectors: Schema.optionalKey(Schema.Array(Schema.String)),
  automationId: Schema.optionalKey(AutomationId),
})
export type AutomationCardAction = typeof AutomationCardAction.Type

/** Names the retry card that was clicked, if one was. */
export const RerunRequest = Schema.Struct({
  threadId: Schema.optionalKey(ThreadId),
  messageId: Schema.optionalKey(MessageId),
}).check(
  Schema.makeFilter(
    ({ messageId, threadId }) =>
      (threadId === undefined) === (messageId === undefined) ||
      "a rerun names both the thread and the message, or neither",
  ),
)
export type RerunRequest = typeof RerunRequest.Type

export const RunListQuery = Schema.Struct({
  limit: defaulted(wholeNumberBetween(1, 100), 20),
  cursor: Schema.optional(base64UrlTextUpTo(256)),
})
export type RunListQuery = typeof RunListQuery.Type
