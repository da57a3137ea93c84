import { useAtomSet } from "@effect/atom-react"
import { Effect, Exit } from "effect"
import { useEffect, useMemo } from "react"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { useBeforeSignOut } from "#web/account/before-sign-out.ts"
import { keepaliveRequest } from "#web/api/client/keepalive-request.ts"
import { currentUserSession, sessionAccessToken } from "#web/base/auth/user-session.ts"
import {
  beginArchive,
  confirmArchive,
  type PendingArchives,
  pendingArchivesAtom,
  revertArchive,
} from "./pending-archives.ts"
import { useThreadActions } from "./use-thread-actions.ts"

export const THREAD_DELETE_UNDO_MS = 5000
export const DELETE_TOKEN_WAIT_MS = 1000

interface Deps {
  readonly setArchives: (change: (map: PendingArchives) => PendingArchives) => void
  readonly remove: (threadId: string) => Promise<void>
  /** Gives null when there is no token to be had. */
  readonly readToken: () => Promise<string | null>
  /** A request that outlives the page. */
  readonly removeOnLeaving: (threadId: string, token: string) => Promise<void>
}

interface DeleteOptions {
  /**
   * Must call `onEnd` when the user can no longer undo the deletion, which is then sent. Returns the function that
   * withdraws the offer.
   */
  readonly offerUndo: (onUndo: () => void, onEnd: () => void) => () => void
  readonly onFailed: () => void
}

const withinTokenWait = (token: Promise<string | null>): Promise<string | null> =>
  Promise.race([token, new Promise<null>((resolve) => setTimeout(resolve, DELETE_TOKEN_WAIT_MS, null))])

interface Deletion {
  withdrawOffer?: () => void
}

export const makeUndoableThreadDelete = ({ setArchives, remove, readToken, removeOnLeaving }: Deps) => {
  /** Each deletion has an identity of its own: an offer that ends late must not send a later one of the same thread. */
  const pending = new Map<string, Deletion>()
  /** Read ahead, because a page that closes can't wait for a token. Held only while a deletion needs it. */
  let slot = { token: null as string | null, reading: false }
  let isReadingLastToken = false

  const showAgain = (threadId: string) => setArchives((map) => revertArchive(map, threadId))

  const fillSlot = async () => {
    const filling = slot
    if (filling.reading) return
    filling.reading = true
    filling.token = (await readToken()) ?? filling.token
    filling.reading = false
  }

  /** Every way out goes through here, and only the first is taken. */
  const take = (threadId: string, deletion: Deletion): boolean => {
    if (pending.get(threadId) !== deletion) return false
    pending.delete(threadId)
    if (pending.size === 0) slot = { token: null, reading: false }
    return true
  }

  const sendLeaving = async (threadId: string, deletion: Deletion, token: string | null) => {
    if (!take(threadId, deletion)) return
    if (token === null) return showAgain(threadId)
    await removeOnLeaving(threadId, token).then(
      () => setArchives((map) => confirmArchive(map, threadId)),
      () => showAgain(threadId),
    )
  }

  const sendAllLeaving = async (token: string | null): Promise<void> => {
    await Promise.all([...pending].map(([threadId, deletion]) => sendLeaving(threadId, deletion, token)))
  }

  return {
    /** Hides the thread at once and deletes it when the offer to undo that has ended. */
    deleteThread: (threadId: string, { offerUndo, onFailed }: DeleteOptions): void => {
      if (pending.has(threadId)) return
      const deletion: Deletion = {}
      pending.set(threadId, deletion)
      setArchives((map) => beginArchive(map, threadId))
      void fillSlot()

      const undo = () => {
        if (take(threadId, deletion)) showAgain(threadId)
      }
      const send = () => {
        // `sendPending` is about to send it, and the sign-out waits for that.
        if (isReadingLastToken || !take(threadId, deletion)) return
        // `remove` hides the thread on its own account, and for good when it succeeds.
        remove(threadId).catch(onFailed)
        showAgain(threadId)
      }
      deletion.withdrawOffer = offerUndo(undo, send)
    },

    /** For a thread that is opened again. Tells whether its deletion was still waiting. */
    takeBack: (threadId: string): boolean => {
      const deletion = pending.get(threadId)
      if (!deletion || !take(threadId, deletion)) return false
      showAgain(threadId)
      deletion.withdrawOffer?.()
      return true
    },

    /** Ends the time for undo, for a session that is about to end. Never rejects. */
    sendPending: async (): Promise<void> => {
      if (pending.size === 0) return
      isReadingLastToken = true
      const token = await withinTokenWait(readToken())
      isReadingLastToken = false
      await sendAllLeaving(token ?? slot.token)
    },

    /** The same for a page that is going away: the requests have left when this returns. */
    flush: (): void => void sendAllLeaving(slot.token),
  }
}

const readToken = async (): Promise<string | null> => {
  const exit = await Effect.runPromiseExit(sessionAccessToken)
  return Exit.isSuccess(exit) ? exit.value : null
}

const removeOnLeaving = (threadId: string, token: string) =>
  keepaliveRequest("DELETE", `${API_V1_PREFIX}/threads/${encodeURIComponent(threadId)}`, token)

/** The shell owns the one instance, so that a deletion outlasts the screen on which it was asked for. */
export const useUndoableThreadDelete = () => {
  const { remove } = useThreadActions()
  const setArchives = useAtomSet(pendingArchivesAtom)
  const { flush, deleteThread, sendPending, takeBack } = useMemo(() => {
    const session = currentUserSession()
    return makeUndoableThreadDelete({
      // The answer to a deletion that left with its session finds the registry disposed.
      setArchives: (change) => {
        if (!session.hasEnded()) setArchives(change)
      },
      remove,
      readToken,
      removeOnLeaving,
    })
  }, [setArchives, remove])
  useBeforeSignOut(sendPending)
  useEffect(() => {
    window.addEventListener("pagehide", flush)
    return () => {
      window.removeEventListener("pagehide", flush)
      flush()
    }
  }, [flush])
  return { deleteThread, takeBack }
}
