import type { UserId } from "#contract/common/identifiers.ts"
import type { ResetSummary } from "#web/api/account/state-reset.ts"
import { removeFrom } from "../ownership.ts"
import type { World } from "../world.ts"

const sum = (counts: ReadonlyArray<number>) => counts.reduce((total, count) => total + count, 0)

/**
 * Deletes what the confirmation dialog lists: the user's threads, workspaces and documents, with the agendas and ended
 * calls of the threads. The user then starts with the onboarding again. Skills, automations, personality settings,
 * connections and running calls are kept.
 */
export const resetUserState = (world: World, userId: UserId): ResetSummary => {
  const removeOwn = <Item extends { readonly ownerId: UserId | null }>(
    items: ReadonlyArray<Item>,
    remove: (item: Item) => void,
  ): ReadonlyArray<Item> => {
    const own = items.filter(({ ownerId }) => ownerId === userId)
    for (const item of own) remove(item)
    return own
  }
  const removeEndedCalls = <Call extends { readonly ownerId: UserId; readonly endedAt: number | null }>(
    calls: Array<Call>,
  ) =>
    removeOwn(
      calls.filter(({ endedAt }) => endedAt !== null),
      (call) => removeFrom(calls, call),
    )

  // Before the threads, because listeners for deleted artifacts may look up the thread.
  const artifacts = removeOwn(world.library.artifacts, world.library.remove)
  const supplementary = [
    removeOwn(world.agendas.all, (agenda) => removeFrom(world.agendas.all, agenda)),
    removeOwn(world.context.items.all, (item) => removeFrom(world.context.items.all, item)),
    removeEndedCalls(world.calls.recordings),
    removeEndedCalls(world.calls.botSessions),
  ]
  const threads = removeOwn(world.threads.all, world.threads.remove)
  const workspaces = removeOwn(world.workspaces.all, world.workspaces.remove)
  const uploads = removeOwn(world.context.uploads.all, world.context.uploads.remove)
  for (const { id } of threads) world.assistant.forgetThread(id)
  for (const run of world.automations.runs) if (run.ownerId === userId) delete run.runThreadId
  world.onboarding.forget(userId)
  world.people.byId.set(userId, { ...world.people.byId.get(userId)!, onboardingCompletedAt: null })

  return {
    messagesDeleted: sum(threads.map(({ messages }) => messages.length)),
    threadsDeleted: threads.length,
    workspacesDeleted: workspaces.length,
    workspaceSourcesDeleted: sum(workspaces.map(({ sources }) => sources.length)),
    contentRecordsDeleted: artifacts.length,
    documentUploadsDeleted: uploads.length,
    supplementaryRecordsDeleted: supplementary.flat().length,
  }
}
