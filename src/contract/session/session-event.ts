import { Schema } from "effect"
import { OrganizationId, UserId, WorkspaceId } from "../common/identifiers.ts"

const common = { userId: UserId, emittedAt: Schema.String }

/** The backend has ended the user's session. */
export const SignedOutEvent = Schema.TaggedStruct("signed_out", common)
export type SignedOutEvent = typeof SignedOutEvent.Type

export const OrganizationChangedEvent = Schema.TaggedStruct("organization_changed", {
  ...common,
  organizationId: OrganizationId,
})
export type OrganizationChangedEvent = typeof OrganizationChangedEvent.Type

/** The context documents of this workspace have changed. */
export const ContextChangedEvent = Schema.TaggedStruct("context_changed", {
  ...common,
  workspaceId: WorkspaceId.check(Schema.isUUID()),
})
export type ContextChangedEvent = typeof ContextChangedEvent.Type

export const ToolPolicyChangedEvent = Schema.TaggedStruct("tool_policy_changed", common)
export type ToolPolicyChangedEvent = typeof ToolPolicyChangedEvent.Type

export const CalendarChangedSignal = Schema.TaggedStruct("calendar_changed", { ...common, timestamp: Schema.String })
export type CalendarChangedSignal = typeof CalendarChangedSignal.Type

/** Events of the signed-in user's session, whichever device or service caused them. */
export const SessionEvent = Schema.Union([
  SignedOutEvent,
  OrganizationChangedEvent,
  ContextChangedEvent,
  ToolPolicyChangedEvent,
  CalendarChangedSignal,
])
export type SessionEvent = typeof SessionEvent.Type

export const decodeSessionEvent = Schema.decodeUnknownOption(SessionEvent)
