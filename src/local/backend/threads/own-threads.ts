import { Effect } from "effect"
import { ThreadNotFound } from "#web/api/threads/thread-errors.ts"
import { WorkspaceNotFound } from "#web/api/workspaces/workspace-errors.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import type { World } from "../world.ts"

export const ownThread = ({ threads }: World, id: string) =>
  findOwn(threads.all, id, new ThreadNotFound({ message: "There is no such thread." }))

export const ownWorkspace = ({ workspaces }: World, id: string) =>
  findOwn(workspaces.all, id, new WorkspaceNotFound({ message: "There is no such workspace." }))

/** Checks the workspace in a request to create or move a thread. It may be absent. */
export const ownWorkspaceId = (world: World, id: string | null | undefined) =>
  typeof id === "string" ? Effect.as(ownWorkspace(world, id), id) : Effect.succeed(null)

/** The caller's threads as lists show them: without archived ones, by latest activity. */
export const listedThreads = ({ threads }: World) =>
  Effect.map(callersOwn(threads.all), (own) =>
    own
      .filter(({ isUnlisted, status }) => status === "active" && !isUnlisted)
      .toSorted((one, other) => Date.parse(other.lastMessageAt) - Date.parse(one.lastMessageAt)),
  )
