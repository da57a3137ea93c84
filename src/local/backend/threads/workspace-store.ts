import { randomUUID } from "node:crypto"
import type { WorkspaceOrigin } from "#web/api/workspaces/workspace.ts"
import type { StoreDeps } from "../events.ts"
import { type Owned, removeFrom } from "../ownership.ts"
import { isoTime } from "../time.ts"
import type { ThreadStore } from "./thread-store.ts"

export interface Workspace extends Owned {
  readonly source: WorkspaceOrigin
  readonly createdAt: string
  name: string
  updatedAt: string
}

/** Changes to workspaces reach their owner on the thread list's stream. */
export const makeWorkspaceStore = ({ now }: StoreDeps, threads: ThreadStore) => {
  const workspaces: Array<Workspace> = []
  return {
    all: workspaces,

    add: (fields: Pick<Workspace, "name" | "ownerId"> & Partial<Workspace>): Workspace => {
      const { createdAt = isoTime(now()) } = fields
      const workspace: Workspace = { id: randomUUID(), source: "manual", createdAt, updatedAt: createdAt, ...fields }
      workspaces.push(workspace)
      threads.listChanged(workspace.ownerId, true)
      return workspace
    },

    rename: (workspace: Workspace, name: string): void => {
      Object.assign(workspace, { name, updatedAt: isoTime(now()) })
      threads.listChanged(workspace.ownerId, true)
    },

    /** Its threads stay, outside any workspace. */
    remove: (workspace: Workspace): void => {
      removeFrom(workspaces, workspace)
      for (const thread of threads.all) if (thread.workspaceId === workspace.id) thread.workspaceId = null
      threads.listChanged(workspace.ownerId, true)
    },
  }
}
export type WorkspaceStore = ReturnType<typeof makeWorkspaceStore>
