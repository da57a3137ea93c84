import { Schema } from "effect"
import { defaulted, nullWhenAbsent, UuidText } from "#contract/common/field-kinds.ts"
import {
  ApprovalBlockedReason,
  ApprovalDecision,
  ApprovalResolution,
  ConfirmationPreview,
  GatedCallKind,
  MissingCapability,
} from "../actions/approval.ts"
import { ToolGroup, ToolPolicy } from "../connectors/tool-policy.ts"

export const ApprovalDecisionRequest = Schema.Struct({ messageId: UuidText, decision: ApprovalDecision })
export type ApprovalDecisionRequest = typeof ApprovalDecisionRequest.Type

/** The tool call that the user's decision is about. */
export const GatedCall = Schema.Struct({
  connector: Schema.String,
  action: Schema.String,
  provider: Schema.String,
  nativeName: Schema.String,
  group: ToolGroup,
  arguments: Schema.JsonObject,
  kind: defaulted(GatedCallKind, "connector"),
  preview: nullWhenAbsent(ConfirmationPreview),
  missingCapability: Schema.optionalKey(MissingCapability),
})
export type GatedCall = typeof GatedCall.Type

export const ApprovalDecisionResult = Schema.Struct({
  decision: ApprovalDecision,
  resolution: ApprovalResolution,
  blockedReason: Schema.NullOr(ApprovalBlockedReason),
  missingCapability: nullWhenAbsent(MissingCapability),
  effectivePolicyAtDecision: Schema.NullOr(ToolPolicy),
  gatedCall: GatedCall,
})
export type ApprovalDecisionResult = typeof ApprovalDecisionResult.Type
