import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { sendOrConfirm } from "#web/api/hooks/write.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { SharedAccessMode } from "#web/api/library/entry-access.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { useEntryEvents } from "../entries/entry-read.ts"
import { ARTIFACT_LIBRARY_KEYS } from "../entries/library-keys.ts"
import { loggedFailure } from "../entries/logged-failure.ts"

const readPolicy = ApiClient.mutation(ArtifactLibraryGroup, "getEntryAccess")
const sendMode = ApiClient.mutation(ArtifactLibraryGroup, "setEntryAccessMode")
const sendInvite = ApiClient.mutation(ArtifactLibraryGroup, "inviteEntryAccess")
const sendRevoke = ApiClient.mutation(ArtifactLibraryGroup, "revokeEntryAccess")

const reactivityKeys = ARTIFACT_LIBRARY_KEYS

export const entryAccessQuery = (ref: EntryRef) =>
  ApiClient.query(ArtifactLibraryGroup, "getEntryAccess", { path: { ref }, reactivityKeys })

/** An entry's access policy, kept current, with its three writes. They share one `pending`. */
export const useArtifactAccess = (ref: EntryRef | null) => {
  const { data, error, refresh } = useQuery(ref && entryAccessQuery(ref))
  useEntryEvents(ref ? [ref] : [], refresh)
  const { isPending, run } = useWrite((send: () => Promise<unknown>) => send(), {
    failureToast: loggedFailure("Failed to change artifact access", "Couldn't change access"),
  })

  return {
    policy: data ?? null,
    failed: error !== null && data === undefined,
    pending: isPending,
    setMode: (mode: SharedAccessMode): void => {
      if (ref) void run(() => sendMode({ path: { ref }, payload: { mode }, reactivityKeys }))
    },
    invite: (userIds: ReadonlyArray<string>, onDone: () => void): void => {
      if (!ref || userIds.length === 0) return
      const send = () => sendInvite({ path: { ref }, payload: { userIds }, reactivityKeys })
      const areInvited = async () => {
        const { invitees } = await readPolicy({ path: { ref } })
        return userIds.every((userId) => invitees.some((invitee) => invitee.userId === userId))
      }
      void run(() => sendOrConfirm(send, areInvited)).then(({ ok }) => ok && onDone())
    },
    revoke: (userId: string, onDone: () => void): void => {
      if (ref) void run(() => sendRevoke({ path: { ref, userId }, reactivityKeys })).then(({ ok }) => ok && onDone())
    },
  }
}
