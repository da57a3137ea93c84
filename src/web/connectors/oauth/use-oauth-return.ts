import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useRef, useState } from "react"
import { logRejection } from "#web/base/log-rejection.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"
import { CONNECTION_NOT_COMPLETED_MESSAGE } from "./callback-messages.ts"
import { returnNavigation } from "./return-navigation.ts"
import { useTakingLonger } from "./use-taking-longer.ts"

export type CallbackView =
  | { readonly kind: "waiting" }
  | { readonly kind: "failed" | "received"; readonly message: string }

export type CallbackEnding = CallbackView | { readonly kind: "leave"; readonly returnPath: string }

export const WAITING: CallbackView = { kind: "waiting" }
export const failed = (message: string): CallbackView => ({ kind: "failed", message })
export const received = (message: string): CallbackView => ({ kind: "received", message })

/**
 * Acts on a callback page's return once per mount, and answers what the page shows. Key the page by its return. A result
 * that comes after `slow` has been shown still counts.
 */
export const useOAuthReturn = (
  act: () => Promise<CallbackEnding>,
  slow: { readonly message: string; readonly log: () => void },
): CallbackView => {
  const router: AnyRouter = useRouter()
  const { closeSettings } = useSettingsModalActions()
  const [view, setView] = useState<CallbackView | null>(null)
  useTakingLonger(view === null, () => {
    slow.log()
    setView(failed(slow.message))
  })

  const ending = useRef<Promise<CallbackEnding>>(null)
  const start = useEffectEvent(() => {
    // In the desktop app the return arrives under the dialog that started the flow, which would hide a failure.
    closeSettings()
    return act().catch((error: unknown) => {
      console.error("OAuth callback failed", { error: String(error) })
      return failed(CONNECTION_NOT_COMPLETED_MESSAGE)
    })
  })
  useEffect(() => {
    let isShown = true
    void (ending.current ??= start()).then((next) => {
      if (!isShown) return
      setView(next.kind === "leave" ? WAITING : next)
      if (next.kind === "leave") logRejection(router.navigate(returnNavigation(next.returnPath).navigation))
    })
    return () => void (isShown = false)
  }, [router])

  return view ?? WAITING
}
