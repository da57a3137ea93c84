import type { WorkspaceWire } from "#web/api/workspaces/workspace.ts"

const RECENT_COUNT = 3

export type Workspace = Pick<WorkspaceWire, "id" | "name" | "lastActivityAt">

/** The selected target. The name of a new workspace is kept as typed. */
export type MoveSelection =
  | { readonly kind: "no-workspace" }
  | { readonly kind: "workspace"; readonly id: string }
  | { readonly kind: "create-new"; readonly name: string }

export const selectionOf = (workspaceId: string | null): MoveSelection =>
  workspaceId === null ? { kind: "no-workspace" } : { kind: "workspace", id: workspaceId }

export const isSelected = (selection: MoveSelection, workspaceId: string | null): boolean =>
  selection.kind === "workspace"
    ? selection.id === workspaceId
    : selection.kind === "no-workspace" && workspaceId === null

export const canSaveMove = (selection: MoveSelection, currentWorkspaceId: string | null): boolean =>
  selection.kind === "create-new" ? selection.name.trim() !== "" : !isSelected(selection, currentWorkspaceId)

/** The rows to offer, in their order; null stands for "No Workspace". */
export const moveOptions = (
  workspaces: ReadonlyArray<Workspace>,
  currentWorkspaceId: string | null,
  searchText: string,
): ReadonlyArray<Workspace | null> => {
  const newestFirst = workspaces.toSorted(
    (one, other) => Date.parse(other.lastActivityAt) - Date.parse(one.lastActivityAt),
  )
  const query = searchText.trim().toLowerCase()
  if (query !== "") return newestFirst.filter(({ name }) => name.toLowerCase().includes(query))
  const current = newestFirst.filter(({ id }) => id === currentWorkspaceId)
  const recent = newestFirst.filter(({ id }) => id !== currentWorkspaceId).slice(0, RECENT_COUNT)
  return [...current, null, ...recent]
}
