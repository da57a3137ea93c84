import { Schema } from "effect"
import { readableItems } from "#contract/common/readable-items.ts"
import { NullableText } from "#contract/common/field-kinds.ts"

export const MemberRole = Schema.Literals(["admin", "member"])
export type MemberRole = typeof MemberRole.Type

export const MembershipStatus = Schema.Literals(["active", "removed"])
export type MembershipStatus = typeof MembershipStatus.Type

export const OrganizationSummary = Schema.Struct({ id: Schema.String, name: Schema.String })
export type OrganizationSummary = typeof OrganizationSummary.Type

export const MemberRow = Schema.Struct({
  userId: NullableText,
  role: MemberRole,
  status: MembershipStatus,
  createdAt: Schema.String,
  joinedAt: Schema.String,
  displayName: NullableText,
  email: NullableText,
  avatarUrl: NullableText,
})
export type MemberRow = typeof MemberRow.Type

export const MemberList = Schema.Struct({ members: readableItems(MemberRow) })
export type MemberList = typeof MemberList.Type

export const RoleChangeResult = Schema.Struct({ userId: Schema.String, role: MemberRole })
export type RoleChangeResult = typeof RoleChangeResult.Type

/** The transfer of a new member's content to the team. One that is "stuck" can be resumed. */
export const MergeRunStatus = Schema.Struct({
  mergeRunId: Schema.String,
  status: Schema.Literals(["running", "completed", "abandoned"]),
  state: Schema.String,
  lastFailureReason: NullableText,
  progress: Schema.Literals(["content_moving", "content_moved", "stuck", "finished"]),
})
export type MergeRunStatus = typeof MergeRunStatus.Type
