import type { World } from "../world.ts"
import type { Artifact } from "./library-store.ts"

/** An artifact moves with its thread, and stays in the workspace when the thread is deleted. */
export const followThreadsWithArtifacts = (world: World): void => {
  const follow = (artifact: Artifact) => {
    const thread = world.threads.all.find(({ id }) => id === artifact.threadId)
    if (thread) artifact.threadWorkspaceId = thread.workspaceId
  }
  world.on("entries", ({ change, entry }) => {
    if (change === "created" && entry.type === "artifact") follow(entry)
  })
  world.on("threads", (event) => {
    if (event.type === "thread_list_changed" && event.workspaceListChanged) world.library.artifacts.forEach(follow)
  })
}
