import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { PathText } from "../common/fields.ts"
import { AdmissionInFlightBlocked, AdmissionRunNotFound } from "./admission.ts"
import {
  InsufficientRole,
  LastAdminRemovalBlocked,
  MembershipNotFound,
  MembershipReadFailed,
  MembershipWriteFailed,
  NotAMember,
  OrganizationNameRejected,
  SelfTargetBlocked,
} from "./membership-errors.ts"
import { MemberList, MemberRole, MergeRunStatus, OrganizationSummary, RoleChangeResult } from "./membership.ts"

const member = { userId: UuidText }
const readErrors = [NotAMember, MembershipReadFailed] as const
const memberErrors = [
  InsufficientRole,
  MembershipNotFound,
  SelfTargetBlocked,
  LastAdminRemovalBlocked,
  MembershipWriteFailed,
] as const
const mergeRun = {
  params: { mergeRunId: PathText },
  success: MergeRunStatus,
  error: [AdmissionRunNotFound, MembershipWriteFailed],
} as const

export class MembershipGroup extends HttpApiGroup.make("membership")
  .add(
    HttpApiEndpoint.get("getOrganization", "/organization", { success: OrganizationSummary, error: readErrors }),
    HttpApiEndpoint.patch("renameOrganization", "/organization", {
      payload: Schema.Struct({ name: Schema.String }),
      error: [InsufficientRole, OrganizationNameRejected, MembershipReadFailed, MembershipWriteFailed],
    }),
    HttpApiEndpoint.get("listMembers", "/organization/members", { success: MemberList, error: readErrors }),
    HttpApiEndpoint.patch("changeRole", "/organization/members/:userId/role", {
      params: member,
      payload: Schema.Struct({ role: MemberRole }),
      success: RoleChangeResult,
      error: memberErrors,
    }),
    HttpApiEndpoint.delete("removeMember", "/organization/members/:userId", {
      params: member,
      error: [...memberErrors, AdmissionInFlightBlocked],
    }),
    HttpApiEndpoint.get("memberMergeRun", "/organization/merge-runs/by-member/:userId", {
      params: member,
      success: MergeRunStatus,
      error: [InsufficientRole, ...mergeRun.error],
    }),
    HttpApiEndpoint.get("mergeRunStatus", "/organization/merge-runs/:mergeRunId/status", mergeRun),
    HttpApiEndpoint.post("resumeMergeRun", "/organization/merge-runs/:mergeRunId/resume", mergeRun),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
