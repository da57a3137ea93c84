/** Where a thread opens, for `navigate`: under its workspace when it has one. */
export const threadLocation = (threadId: string, workspaceId: string | null) =>
  workspaceId === null
    ? ({ to: "/threads/$threadId", params: { threadId } } as const)
    : ({ to: "/workspaces/$workspaceId/threads/$threadId", params: { workspaceId, threadId } } as const)
