import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { EmptyResponse } from "../common/answers.ts"
import { OrgApprovalRateLimited, OrgApprovalRequestRejected } from "./connection-errors.ts"
import { OrgApprovalOutcomeInput } from "./org-approval.ts"

/** Needs no bearer token: the administrator who approves a connector may have no account here. */
export class DataSourcesPublicGroup extends HttpApiGroup.make("dataSourcesPublic")
  .add(
    HttpApiEndpoint.post("recordOrgApprovalOutcome", "/data-sources/org-approval/outcome", {
      payload: OrgApprovalOutcomeInput,
      success: EmptyResponse,
      error: [OrgApprovalRequestRejected, OrgApprovalRateLimited],
    }),
  )
  .prefix(API_V1_PREFIX) {}
