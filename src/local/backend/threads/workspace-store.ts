import { randomUUID } from "node:crypto"
import type { AddWorkspaceSourceRequest, WorkspaceOrigin, WorkspaceSourceWire } from "#web/api/workspaces/workspace.ts"
import type { StoreDeps } from "../events.ts"
import { type Owned, removeFrom } from "../ownership.ts"
import { isoTime } from "../time.ts"
import type { ThreadStore } from "./thread-store.ts"

export interface Workspace extends Owned {
  readonly source: WorkspaceOrigin
  readonly createdAt: string
  /** Oldest first. */
  readonly sources: Array<WorkspaceSourceWire>
  name: string
  updatedAt: string
}

/** Stores workspaces. Changes are published to the owner on the thread list's stream. */
export const makeWorkspaceStore = ({ now }: StoreDeps, threads: ThreadStore) => {
  const workspaces: Array<Workspace> = []
  return {
    all: workspaces,

    add: (fields: Pick<Workspace, "name" | "ownerId"> & Partial<Workspace>): Workspace => {
      const { createdAt = isoTime(now()) } = fields
      const workspace: Workspace = {
        id: randomUUID(),
        source: "manual",
        sources: [],
        createdAt,
        updatedAt: createdAt,
        ...fields,
      }
      workspaces.push(workspace)
      threads.listChanged(workspace.ownerId, true)
      return workspace
    },

    rename: (workspace: Workspace, name: string): void => {
      Object.assign(workspace, { name, updatedAt: isoTime(now()) })
      threads.listChanged(workspace.ownerId, true)
    },

    /** Adding the same content again returns the existing source. */
    addSource: (workspace: Workspace, fields: AddWorkspaceSourceRequest): WorkspaceSourceWire => {
      const held = workspace.sources.find(({ contentItemId }) => contentItemId === fields.contentItemId)
      const source = held ?? { ...fields, id: randomUUID(), workspaceId: workspace.id, createdAt: isoTime(now()) }
      if (!held) workspace.sources.push(source)
      return source
    },

    /** Deletes the workspace, but keeps its threads. */
    remove: (workspace: Workspace): void => {
      removeFrom(workspaces, workspace)
      for (const thread of threads.all) if (thread.workspaceId === workspace.id) thread.workspaceId = null
      threads.listChanged(workspace.ownerId, true)
    },
  }
}
export type WorkspaceStore = ReturnType<typeof makeWorkspaceStore>
