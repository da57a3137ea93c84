import { Schema } from "effect"
import { NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"

export const ThreadStatus = Schema.Literals(["active", "archived"])
export type ThreadStatus = typeof ThreadStatus.Type

export const ThreadWire = Schema.Struct({
  id: Schema.String,
  organizationId: Schema.String,
  title: Schema.String,
  userId: Schema.String,
  workspaceId: NullableText,
  status: ThreadStatus,
  /** Links the thread to a meeting or to onboarding. */
  externalKey: nullWhenAbsent(Schema.String),
  createdAt: Schema.String,
  updatedAt: Schema.String,
  lastMessageAt: Schema.optionalKey(Schema.String),
})
export type ThreadWire = typeof ThreadWire.Type

export const MeetingThreadResult = Schema.Struct({
  ...ThreadWire.fields,
  /** True only in the response to the request that created the thread. */
  created: Schema.Boolean,
})
export type MeetingThreadResult = typeof MeetingThreadResult.Type

export const AnchoredThread = Schema.Struct({ calendarEventId: Schema.String, threadId: Schema.String })
export type AnchoredThread = typeof AnchoredThread.Type

export const ConsultedConnectors = Schema.Struct({
  items: Schema.Array(Schema.Struct({ provider: Schema.String, lastAccessedAt: Schema.String })),
})
export type ConsultedConnectors = typeof ConsultedConnectors.Type
