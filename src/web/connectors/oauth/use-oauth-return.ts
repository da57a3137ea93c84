import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useRef, useState } from "react"
import { logRejection } from "#web/base/log-rejection.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"
import { CONNECTION_NOT_COMPLETED_MESSAGE } from "./callback-messages.ts"
import { returnNavigation } from "./return-navigation.ts"
import { useTakingLonger } from "./use-taking-longer.ts"

export type CallbackView =
  | { readonly kind: "waiting" }
  | { readonly kind: "failed" | "received"; readonly message: string }

type Leave = { readonly kind: "leave"; readonly returnPath: string }
export type CallbackEnding = CallbackView | Leave

const isLeave = (ending: { readonly kind: string }): ending is Leave => ending.kind === "leave"

export const WAITING: CallbackView = { kind: "waiting" }
export const failed = (message: string): CallbackView => ({ kind: "failed", message })
export const received = (message: string): CallbackView => ({ kind: "received", message })

/**
 * Acts on a callback page's return once per mount, and answers what the page shows. Key the page by its return. A result
 * that comes after `slow` has been shown still counts. `act` may end in a view of the page's own, and its signal aborts
 * when the page goes.
 */
export const useOAuthReturn = <OwnView extends { readonly kind: string } = never>(
  act: (signal: AbortSignal) => Promise<CallbackEnding | NoInfer<OwnView>>,
  slow?: { readonly message: string; readonly log: () => void },
): CallbackView | OwnView => {
  const router: AnyRouter = useRouter()
  const { closeSettings } = useSettingsModalActions()
  const [view, setView] = useState<CallbackView | OwnView | null>(null)
  useTakingLonger(view === null, () => {
    if (!slow) return
    slow.log()
    setView(failed(slow.message))
  })

  const isMounted = useIsMounted()
  const [aborter] = useState(() => new AbortController())
  const ending = useRef<Promise<CallbackEnding | OwnView>>(null)
  const start = useEffectEvent(() => {
    // In the desktop app the return arrives under the dialog that started the flow, which would hide a failure.
    closeSettings()
    return act(aborter.signal).catch((error: unknown) => {
      console.error("OAuth callback failed", { error: String(error) })
      return failed(CONNECTION_NOT_COMPLETED_MESSAGE)
    })
  })
  useEffect(() => {
    let isShown = true
    void (ending.current ??= start()).then((next) => {
      if (!isShown) return
      setView(isLeave(next) ? WAITING : next)
      if (isLeave(next)) logRejection(router.navigate(returnNavigation(next.returnPath).navigation))
    })
    return () => {
      isShown = false
      // Not at once: StrictMode mounts the page again, and the return isn't acted on a second time.
      queueMicrotask(() => isMounted() || aborter.abort())
    }
  }, [aborter, isMounted, router])

  return view ?? WAITING
}
