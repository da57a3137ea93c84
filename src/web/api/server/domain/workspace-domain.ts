/*
 * Declares the backend's forms of workspaces and their sources. Stored records extend the wire
 * forms with branded ids and dates, while two of the inputs reuse the request schemas directly.
 */
import { Schema } from "effect"
import { ContentItemId, OrganizationId, UserId, WorkspaceId, WorkspaceSourceId } from "#contract/common/identifiers.ts"
import {
  AddWorkspaceSourceRequest,
  UpdateWorkspaceRequest,
  WorkspaceOrigin,
  WorkspaceSourceWire,
  WorkspaceWire,
} from "../../workspaces/workspace.ts"

/**
 * The spread stays first so that the ids and dates below replace wire fields of the same name.
 */
export const Workspace = Schema.Struct({
  ...WorkspaceWire.fields,
  id: WorkspaceId,
  userId: UserId,
  organizationId: OrganizationId,
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
  lastActivityAt: Schema.Date,
})
export type Workspace = typeof Workspace.Type

export const WorkspaceSource = Schema.Struct({
  ...WorkspaceSourceWire.fields,
  id: WorkspaceSourceId,
  workspaceId: WorkspaceId,
  contentItemId: ContentItemId,
  createdAt: Schema.Date,
})
export type WorkspaceSource = typeof WorkspaceSource.Type

export const NewWorkspace = Schema.Struct({ name: Schema.String, source: WorkspaceOrigin })
export type NewWorkspace = typeof NewWorkspace.Type

/**
 * An alias, not a copy: a change to the request schema also changes what the backend accepts as an
 * update.
 */
export const WorkspaceUpdate = UpdateWorkspaceRequest
export type WorkspaceUpdate = typeof WorkspaceUpdate.Type

export const NewWorkspaceSource = AddWorkspaceSourceRequest
export type NewWorkspaceSource = typeof NewWorkspaceSource.Type
