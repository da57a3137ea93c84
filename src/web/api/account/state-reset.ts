import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

export const ResetSummary = Schema.Struct({
  messagesDeleted: Schema.Finite,
  threadsDeleted: Schema.Finite,
  workspacesDeleted: Schema.Finite,
  workspaceSourcesDeleted: Schema.Finite,
  contentRecordsDeleted: Schema.Finite,
  documentUploadsDeleted: Schema.Finite,
  supplementaryRecordsDeleted: Schema.Finite,
})
export type ResetSummary = typeof ResetSummary.Type

export class ResetForbidden extends apiError<ResetForbidden>()("ResetForbidden", 403) {}

export class ResetFailed extends apiError<ResetFailed>()("ResetFailed", 500) {}
