import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useRef } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { UserTurn } from "./agent-requests.ts"
import { attachmentTransfer, listedAttachments, transferredAttachments } from "./attachment-transfer.ts"

/** What a thread's URL asks for, under the names of its search keys. */
export interface FirstTurnOptions {
  readonly initialMessage?: string | undefined
  readonly initialAttachments?: string | undefined
  readonly attachmentTransferId?: string | undefined
  /** The assistant opens the conversation, unless the thread has messages. */
  readonly autoInitiate?: boolean | undefined
  readonly messagesLoading?: boolean | undefined
  readonly hasPersistedHistory?: boolean | undefined
}

/** So that a reload doesn't send the turn again. */
const removeSearchKeys = ({ history }: AnyRouter, keys: ReadonlyArray<string>): void => {
  const { hash, pathname, search, state } = history.location
  const params = new URLSearchParams(search)
  for (const key of keys) params.delete(key)
  history.replace(`${pathname}${params.size > 0 ? `?${params}` : ""}${hash}`, state)
}

/** Strict mode sets every effect up twice, and its clean-up in between would abandon a turn that was sent at once. */
const unlessCleanedUp = (run: () => void): (() => void) => {
  let isWanted = true
  queueMicrotask(() => isWanted && run())
  return () => void (isWanted = false)
}

/** Sends the turn that the page was opened for, once. An empty content asks the assistant to begin. */
export const useFirstTurn = (threadId: string, options: FirstTurnOptions, send: (turn: UserTurn) => void): void => {
  const { attachmentTransferId, autoInitiate, initialAttachments, initialMessage } = options
  const { hasPersistedHistory, messagesLoading } = options
  const router: AnyRouter = useRouter()
  const { showToast } = useGlobalToast()

  const sendInitial = useEffectEvent((_threadId: string, content: string, listedJson?: string, transferId?: string) => {
    const listed = listedAttachments(listedJson)
    if (!transferId && listed.length > 0) {
      const description = `Attach them again to share them with ${PRODUCT_NAME}.`
      showToast({ variant: "error", title: "Your files weren't sent", description })
    }
    send({ content, modality: "text", attachments: transferId ? transferredAttachments(listed, transferId) : [] })
    removeSearchKeys(router, ["initialMessage", "initialAttachments", "attachmentTransferId"])
    if (transferId) attachmentTransfer(transferId).write(null)
  })
  useEffect(
    () =>
      initialMessage
        ? unlessCleanedUp(() => sendInitial(threadId, initialMessage, initialAttachments, attachmentTransferId))
        : undefined,
    [threadId, initialMessage, initialAttachments, attachmentTransferId],
  )

  /** The thread that has begun, and is not to be opened by the assistant any more. */
  const begunThread = useRef<string | null>(null)
  const initiate = useEffectEvent(() => {
    begunThread.current = threadId
    send({ content: "", modality: "text", attachments: [] })
    removeSearchKeys(router, ["autoInitiate"])
  })
  useEffect(() => {
    if (hasPersistedHistory) begunThread.current = threadId
    else if (begunThread.current !== threadId) begunThread.current = null
    const isDue = autoInitiate && !initialMessage && !messagesLoading && begunThread.current === null
    return isDue ? unlessCleanedUp(() => initiate()) : undefined
  }, [threadId, autoInitiate, initialMessage, messagesLoading, hasPersistedHistory])
}
