import { Effect, Schema } from "effect"
import { useCallback, useEffect, useRef, useState } from "react"
import { ExternalLinkConfirmPayload, ExternalLinkOpenedResponse } from "#contract/shell/external-link.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { onForceUpgrade } from "#web/api/client/force-upgrade.ts"
import { type DesktopBridgeClient, runBridgeInvoke } from "#web/base/desktop-bridge-client.ts"
import { tellDesktop, useBridgePush } from "../bridge/bridge-hooks.ts"

export const EXTERNAL_LINK_QUEUE_MAX = 64

const ExternalLinkPendingReply = Schema.NullOr(ExternalLinkConfirmPayload)

const sendOpen = (bridge: DesktopBridgeClient, token: string): void =>
  runBridgeInvoke(
    Effect.map(bridge.invoke(IpcChannel.ExternalLinkConfirmedOpen, { token }, ExternalLinkOpenedResponse), (answer) => {
      if (!answer.opened) console.warn("external-link confirmed-open landed on an already-evicted token")
    }),
  )

const sendCancel = (bridge: DesktopBridgeClient, token: string): void =>
  tellDesktop(bridge, IpcChannel.ExternalLinkCancel, { token })

/** The links that the main process wants confirmed, one at a time in the order in which they came. */
export const useExternalLinkConfirm = (bridge: DesktopBridgeClient) => {
  const queue = useRef<Array<ExternalLinkConfirmPayload>>([])
  const [shown, setShown] = useState<ExternalLinkConfirmPayload>()

  const enqueue = useCallback((request: ExternalLinkConfirmPayload | null): void => {
    if (!request || queue.current.some(({ token }) => token === request.token)) return
    if (queue.current.length >= EXTERNAL_LINK_QUEUE_MAX) {
      return console.warn("external-link confirm dropped: renderer queue at capacity")
    }
    queue.current.push(request)
    setShown(queue.current[0])
  }, [])

  useBridgePush(bridge, IpcChannel.ExternalLinkConfirm, ExternalLinkConfirmPayload, enqueue)

  // A page that was loaded anew while a question was open asks it again.
  useEffect(() => {
    if (!bridge.isAvailable) return
    return Effect.runCallback(
      Effect.match(bridge.invoke(IpcChannel.ExternalLinkPendingGet, {}, ExternalLinkPendingReply), {
        onSuccess: enqueue,
        onFailure: (error) => console.warn("external-link pending-confirm recovery failed", { error }),
      }),
    )
  }, [bridge, enqueue])

  useEffect(() => {
    const cancelAll = () => {
      for (const { token } of queue.current.splice(0)) sendCancel(bridge, token)
    }
    // "Update required" covers an open question for good, and that of its own download link would queue behind it.
    const unsubscribe = onForceUpgrade(() => {
      cancelAll()
      setShown(undefined)
    })
    return () => {
      unsubscribe()
      // The page's views end with the user's session. The next user's would ask about this user's links.
      cancelAll()
    }
  }, [bridge])

  const settle = (send: (token: string) => void): void => {
    // An answer is for the request that was shown, never for one that has moved up since.
    if (!shown || queue.current[0] !== shown) return
    send(shown.token)
    queue.current.shift()
    setShown(queue.current[0])
  }

  return {
    open: shown !== undefined,
    url: shown?.url ?? "",
    openLink: () => settle((token) => sendOpen(bridge, token)),
    cancel: () => settle((token) => sendCancel(bridge, token)),
  }
}
