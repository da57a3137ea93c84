const REMOVAL_TEXTS = {
  "thread-in-workspace": "This removes it from this thread and this workspace.",
  "standalone-thread": "This removes it from this thread.",
  "workspace-section": "This removes it from its thread and this workspace.",
  "workspace-residue": "This removes it from this workspace.",
}

/** The places that a deletion removes an artifact from. "workspace-residue": its thread was deleted before. */
export type ArtifactRemovalScope = keyof typeof REMOVAL_TEXTS

export const removalScopeText = (scope: ArtifactRemovalScope): string => REMOVAL_TEXTS[scope]

export const removalScopeOf = (
  artifact: { readonly threadId: string | null; readonly workspaceId: string | null },
  inWorkspace: boolean,
): ArtifactRemovalScope => {
  if (artifact.threadId === null && artifact.workspaceId !== null) return "workspace-residue"
  return inWorkspace ? "thread-in-workspace" : "standalone-thread"
}
