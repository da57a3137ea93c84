import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { sendOrFind } from "#web/api/hooks/write.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { OpenEntryThread } from "#web/api/library/library-entry.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import { useNewThreadEvents } from "#web/threads/events/use-new-thread-events.ts"
import { loggedFailure } from "./logged-failure.ts"

export const useEntryThreadResolution = (ref: EntryRef | null) => {
  const { data, refresh } = useQuery(ref && ApiClient.query(ArtifactLibraryGroup, "resolveThread", { path: { ref } }))
  // The entry's thread may be deleted, or started from the entry in another window.
  useNewThreadEvents((events) => {
    if (events.some(({ type }) => type === "thread_list_changed")) refresh()
  })
  return { resolution: data ?? null, refresh }
}

const sendStart = ApiClient.mutation(ArtifactLibraryGroup, "startThread")
const resolveThread = ApiClient.mutation(ArtifactLibraryGroup, "resolveThread")

const startThread = (ref: EntryRef): Promise<OpenEntryThread> =>
  sendOrFind(
    () => sendStart({ path: { ref } }),
    () => resolveThread({ path: { ref } }).then((target) => (target.kind === "open" ? target : undefined)),
  )

export const useStartThreadFromEntry = () => {
  const isMounted = useIsMounted()
  const { isPending, run } = useWrite(startThread, {
    failureToast: loggedFailure("Failed to start thread", "Couldn't start thread"),
  })
  return {
    starting: isPending,
    start: (ref: EntryRef, onStarted: (thread: OpenEntryThread) => void): void =>
      void run(ref).then((result) => result.ok && isMounted() && onStarted(result.value)),
  }
}
