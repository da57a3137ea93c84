import { apiError } from "../common/api-error.ts"

export class WorkspaceNotFound extends apiError<WorkspaceNotFound>()("WorkspaceNotFound", 404) {}

export class InvalidWorkspaceName extends apiError<InvalidWorkspaceName>()("InvalidWorkspaceName", 422) {}

export class SourceNotFound extends apiError<SourceNotFound>()("SourceNotFound", 404) {}
