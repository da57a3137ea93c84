import { Schema } from "effect"
import { AutomationId, RunId } from "../automations/automation-ids.ts"

/** One event of a thread's own stream. The known types are message_start, message_chunk, message_end and system_event. */
export const ThreadEventFrame = Schema.Struct({
  type: Schema.String,
  messageId: Schema.optionalKey(Schema.String),
  content: Schema.optionalKey(Schema.String),
})
export type ThreadEventFrame = typeof ThreadEventFrame.Type

export const CreatedThread = Schema.Struct({ threadId: Schema.String, title: Schema.String, createdAt: Schema.String })
export type CreatedThread = typeof CreatedThread.Type

export const RunEnding = Schema.Union([
  Schema.Struct({ outcome: Schema.Literal("succeeded"), summary: Schema.String }),
  Schema.Struct({ outcome: Schema.Literal("failed"), summary: Schema.String, failureCode: Schema.String }),
])
export type RunEnding = typeof RunEnding.Type

const automationRun = { type: Schema.Literal("automation_run"), automationId: AutomationId, runId: RunId }

/** An event about any of the user's threads, wherever it was caused. */
export const UserThreadEvent = Schema.Union([
  Schema.Struct({
    type: Schema.Literal("thread_list_changed"),
    workspaceListChanged: Schema.Boolean,
    created: Schema.optionalKey(CreatedThread),
  }),
  Schema.Struct({ type: Schema.Literal("thread_titled"), threadId: Schema.String, title: Schema.String }),
  Schema.Struct({
    type: Schema.Literal("thread_activity"),
    threadId: Schema.String,
    lastMessageAt: Schema.String,
    fromOrvo: Schema.Boolean,
  }),
  Schema.Struct({ type: Schema.Literal("thread_read"), threadId: Schema.String, lastReadAt: Schema.String }),
  Schema.Struct({ type: Schema.Literal("pins_changed") }),
  Schema.Struct({ ...automationRun, phase: Schema.Literal("started") }),
  Schema.Struct({ ...automationRun, phase: Schema.Literal("ended"), ending: RunEnding }),
])
export type UserThreadEvent = typeof UserThreadEvent.Type
