import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { InvalidWorkspaceName, SourceNotFound } from "#web/api/workspaces/workspace-errors.ts"
import type { WorkspaceWire } from "#web/api/workspaces/workspace.ts"
import { WorkspacesGroup } from "#web/api/workspaces/workspaces-group.ts"
import { callersOwn, findOwn } from "../ownership.ts"
import { searchPage } from "../pages.ts"
import { serve } from "../serving.ts"
import { ownWorkspace } from "./own-threads.ts"
import type { Workspace } from "./workspace-store.ts"

const checkedName = (name: string) =>
  name.trim() ? Effect.succeed(name.trim()) : new InvalidWorkspaceName({ message: "The name can't be empty." })

export const workspaceHandlers = serve(WorkspacesGroup, ({ world }) => {
  const toWire = ({ ownerId, sources: _sources, ...workspace }: Workspace): WorkspaceWire => {
    const threads = world.threads.all.filter(
      ({ status, workspaceId }) => workspaceId === workspace.id && status === "active",
    )
    const activity = [workspace.updatedAt, ...threads.map(({ lastMessageAt }) => lastMessageAt)]
    return {
      ...workspace,
      userId: ownerId,
      organizationId: world.people.byId.get(ownerId)!.organizationId,
      lastActivityAt: activity.toSorted().at(-1)!,
      threadCount: threads.length,
    }
  }
  return {
    createWorkspace: Effect.fnUntraced(function* ({ payload }) {
      const { skipDefaultThread, source = "manual", threadTitle } = payload
      const { id: ownerId } = yield* CurrentUser
      const workspace = world.workspaces.add({ ownerId, name: yield* checkedName(payload.name), source })
      if (skipDefaultThread) return toWire(workspace)
      const { id, title } = world.threads.add({
        ownerId,
        title: threadTitle ?? workspace.name,
        workspaceId: workspace.id,
      })
      return { ...toWire(workspace), thread: { id, title } }
    }),
    listWorkspaces: ({ query }) =>
      Effect.map(callersOwn(world.workspaces.all), (own) => {
        const latestFirst = own
          .map(toWire)
          .toSorted((one, other) => Date.parse(other.lastActivityAt) - Date.parse(one.lastActivityAt))
        return searchPage(latestFirst, query, ({ name }) => name)
      }),
    getWorkspace: ({ params }) => Effect.map(ownWorkspace(world, params.id), toWire),
    updateWorkspace: Effect.fnUntraced(function* ({ params, payload }) {
      const workspace = yield* ownWorkspace(world, params.id)
      world.workspaces.rename(workspace, yield* checkedName(payload.name ?? workspace.name))
      return toWire(workspace)
    }),
    deleteWorkspace: ({ params }) => Effect.map(ownWorkspace(world, params.id), world.workspaces.remove),
    listSources: ({ params, query }) =>
      Effect.map(ownWorkspace(world, params.id), ({ sources }) => searchPage(sources, query, ({ title }) => title)),
    addSource: Effect.fnUntraced(function* ({ params, payload }) {
      const workspace = yield* ownWorkspace(world, params.id)
      const missing = new SourceNotFound({ message: "There is no such content." })
      yield* findOwn(world.library.artifacts, payload.contentItemId, missing)
      return world.workspaces.addSource(workspace, payload)
    }),
  }
})
