import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { created } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { NumberedPage, PageParams, PageSearchParams } from "../common/pages.ts"
import { InvalidWorkspaceName, SourceNotFound, WorkspaceNotFound } from "./workspace-errors.ts"
import {
  AddWorkspaceSourceRequest,
  CreateWorkspaceRequest,
  UpdateWorkspaceRequest,
  WorkspaceCreated,
  WorkspaceSourceWire,
  WorkspaceWire,
} from "./workspace.ts"

const params = { id: UuidText }

export class WorkspacesGroup extends HttpApiGroup.make("workspaces")
  .add(
    HttpApiEndpoint.post("createWorkspace", "/workspaces", {
      payload: CreateWorkspaceRequest,
      success: created(WorkspaceCreated),
      error: InvalidWorkspaceName,
    }),
    HttpApiEndpoint.get("listWorkspaces", "/workspaces", {
      query: PageSearchParams,
      success: NumberedPage(WorkspaceWire),
    }),
    HttpApiEndpoint.get("getWorkspace", "/workspaces/:id", {
      params,
      success: WorkspaceWire,
      error: WorkspaceNotFound,
    }),
    HttpApiEndpoint.put("updateWorkspace", "/workspaces/:id", {
      params,
      payload: UpdateWorkspaceRequest,
      success: WorkspaceWire,
      error: [WorkspaceNotFound, InvalidWorkspaceName],
    }),
    HttpApiEndpoint.delete("deleteWorkspace", "/workspaces/:id", { params, error: WorkspaceNotFound }),
    HttpApiEndpoint.get("listSources", "/workspaces/:id/sources", {
      params,
      query: PageParams,
      success: NumberedPage(WorkspaceSourceWire),
      error: WorkspaceNotFound,
    }),
    HttpApiEndpoint.post("addSource", "/workspaces/:id/sources", {
      params,
      payload: AddWorkspaceSourceRequest,
      success: created(WorkspaceSourceWire),
      error: [WorkspaceNotFound, SourceNotFound],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
