import { Schema } from "effect"

export const WorkspaceOrigin = Schema.Literals(["manual", "onboarding"])
export type WorkspaceOrigin = typeof WorkspaceOrigin.Type

const WorkspaceSourceType = Schema.Literals([
  "upload",
  "transcript",
  "call_summary",
  "whisper_history",
  "saved_artifact",
])

export const WorkspaceWire = Schema.Struct({
  id: Schema.String,
  name: Schema.String,
  userId: Schema.String,
  organizationId: Schema.String,
  source: WorkspaceOrigin,
  createdAt: Schema.String,
  updatedAt: Schema.String,
  lastActivityAt: Schema.String,
  threadCount: Schema.Finite,
})
export type WorkspaceWire = typeof WorkspaceWire.Type

export const WorkspaceCreated = Schema.Struct({
  ...WorkspaceWire.fields,
  /** The first thread, where one was made with the workspace. */
  thread: Schema.optionalKey(Schema.Struct({ id: Schema.String, title: Schema.String })),
})
export type WorkspaceCreated = typeof WorkspaceCreated.Type

export const CreateWorkspaceRequest = Schema.Struct({
  name: Schema.String,
  source: Schema.optionalKey(WorkspaceOrigin),
  threadTitle: Schema.optionalKey(Schema.String),
  skipDefaultThread: Schema.optionalKey(Schema.Boolean),
})
export type CreateWorkspaceRequest = typeof CreateWorkspaceRequest.Type

export const UpdateWorkspaceRequest = Schema.Struct({ name: Schema.optionalKey(Schema.String) })
export type UpdateWorkspaceRequest = typeof UpdateWorkspaceRequest.Type

export const AddWorkspaceSourceRequest = Schema.Struct({
  sourceType: WorkspaceSourceType,
  contentItemId: Schema.String,
  title: Schema.String,
})
export type AddWorkspaceSourceRequest = typeof AddWorkspaceSourceRequest.Type

export const WorkspaceSourceWire = Schema.Struct({
  id: Schema.String,
  workspaceId: Schema.String,
  ...AddWorkspaceSourceRequest.fields,
  createdAt: Schema.String,
})
export type WorkspaceSourceWire = typeof WorkspaceSourceWire.Type
