import { Effect } from "effect"
import { ThreadNotFound } from "#web/api/threads/thread-errors.ts"
import { WorkspaceNotFound } from "#web/api/workspaces/workspace-errors.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import type { World } from "../world.ts"

export const ownThread = ({ threads }: World, id: string) =>
  findOwn(threads.all, id, new ThreadNotFound({ message: "There is no such thread." }))

export const ownWorkspace = ({ workspaces }: World, id: string) =>
  findOwn(workspaces.all, id, new WorkspaceNotFound({ message: "There is no such workspace." }))

/** For requests that may name a workspace to put a thread in. */
export const ownWorkspaceId = (world: World, id: string | null | undefined) =>
  typeof id === "string" ? Effect.as(ownWorkspace(world, id), id) : Effect.succeed(null)

/** What lists show: the caller's threads that aren't archived, the latest activity first. */
export const listedThreads = ({ threads }: World) =>
  Effect.map(callersOwn(threads.all), (own) =>
    own
      .filter(({ isUnlisted, status }) => status === "active" && !isUnlisted)
      .toSorted((one, other) => Date.parse(other.lastMessageAt) - Date.parse(one.lastMessageAt)),
  )
