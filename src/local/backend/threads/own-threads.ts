import { Effect } from "effect"
import { ThreadNotFound } from "#web/api/threads/thread-errors.ts"
import { WorkspaceNotFound } from "#web/api/workspaces/workspace-errors.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import type { ThreadStore } from "./thread-store.ts"

export const ownThread = ({ threads }: ThreadStore, id: string) =>
  findOwn(threads, id, new ThreadNotFound({ message: "There is no such thread." }))

export const ownWorkspace = ({ workspaces }: ThreadStore, id: string) =>
  findOwn(workspaces, id, new WorkspaceNotFound({ message: "There is no such workspace." }))

/** For requests that may name a workspace to put a thread in. */
export const ownWorkspaceId = (store: ThreadStore, id: string | null | undefined) =>
  typeof id === "string" ? Effect.as(ownWorkspace(store, id), id) : Effect.succeed(null)

/** What lists show: the caller's threads that aren't archived, the latest activity first. */
export const listedThreads = ({ threads }: ThreadStore) =>
  Effect.map(callersOwn(threads), (own) =>
    own
      .filter(({ status }) => status === "active")
      .toSorted((one, other) => Date.parse(other.lastMessageAt) - Date.parse(one.lastMessageAt)),
  )
