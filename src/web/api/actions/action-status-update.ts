import { Schema } from "effect"
import { wholeNumberFrom } from "../common/fields.ts"
import { ActionStatus, EntityCardResolution } from "./action-records.ts"
import {
  ApprovalBlockedReason,
  ApprovalDecision,
  ApprovalResolution,
  ApprovalResolvedBy,
  MissingCapability,
} from "./approval.ts"

const isApprovalResolution = Schema.is(ApprovalResolution)

export const expectedTypeForResolution = (resolution: ApprovalResolution | EntityCardResolution) =>
  isApprovalResolution(resolution) ? "approval_request" : "entity_card"

/** The backend's record of one change to a message's action. */
export const ActionStatusUpdate = Schema.Struct({
  actionIndex: wholeNumberFrom(0),
  status: ActionStatus,
  expectedType: Schema.optionalKey(Schema.String),
  expectedStatus: Schema.optionalKey(ActionStatus),
  resolution: Schema.optionalKey(Schema.Union([ApprovalResolution, EntityCardResolution])),
  resolvedBy: Schema.optionalKey(ApprovalResolvedBy),
  decision: Schema.optionalKey(Schema.NullOr(ApprovalDecision)),
  blockedReason: Schema.optionalKey(Schema.NullOr(ApprovalBlockedReason)),
  missingCapability: Schema.optionalKey(Schema.NullOr(MissingCapability)),
}).check(
  Schema.makeFilter(({ expectedType, resolution }) => {
    if (resolution === undefined) return true
    const needed = expectedTypeForResolution(resolution)
    return expectedType === needed || `a "${resolution}" resolution needs expectedType "${needed}"`
  }),
)
export type ActionStatusUpdate = typeof ActionStatusUpdate.Type
