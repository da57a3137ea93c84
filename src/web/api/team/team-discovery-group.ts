import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { readableItems } from "#contract/common/readable-items.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { created } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { PathText } from "../common/fields.ts"
import { RepositoryError } from "../common/shared-errors.ts"
import { admissionRefusals } from "./admission.ts"
import {
  DiscoveredTeamsResult,
  JoinRequestAlreadyResolved,
  JoinRequestDeclinedRecently,
  JoinRequestExpired,
  JoinRequestNotFound,
  JoinRequestRateLimited,
  JoinRequestResolutionView,
  JoinRequestRow,
  JoinRequestView,
  OrganizationNotDiscoverable,
} from "./join-request.ts"

const params = { requestId: PathText }
const answerErrors = [JoinRequestNotFound, JoinRequestAlreadyResolved, JoinRequestExpired, RepositoryError] as const

export class TeamDiscoveryGroup extends HttpApiGroup.make("teamDiscovery")
  .add(
    HttpApiEndpoint.get("discoverTeams", "/team-discovery/teams", { success: DiscoveredTeamsResult }),
    HttpApiEndpoint.post("createRequest", "/team-discovery/requests", {
      payload: Schema.Struct({ organizationId: Schema.String }),
      success: created(JoinRequestView),
      error: [OrganizationNotDiscoverable, JoinRequestRateLimited, JoinRequestDeclinedRecently, RepositoryError],
    }),
    HttpApiEndpoint.get("listRequests", "/organization/join-requests", {
      success: readableItems(JoinRequestRow),
      error: [JoinRequestNotFound, RepositoryError],
    }),
    HttpApiEndpoint.post("approveRequest", "/organization/join-requests/:requestId/approve", {
      params,
      success: JoinRequestResolutionView,
      error: [...answerErrors, ...admissionRefusals],
    }),
    HttpApiEndpoint.post("declineRequest", "/organization/join-requests/:requestId/decline", {
      params,
      success: JoinRequestView,
      error: answerErrors,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
