import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { use, useEffect } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { PromptDispatchPayload, type PromptKind, type PromptResultPayload } from "#contract/overlay/quick-prompt.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { tellDesktop, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import { type BusyRegistryResult, onCallActionBusyRegistryAtom } from "./busy-registry.ts"
import { failureKindOf, type QuickAction, type QuickActionResult, requestQuickAction } from "./quick-actions.ts"

export const PILL_PROMPT_ACTION: Readonly<Record<PromptKind, QuickAction>> = {
  recap: "catch-up",
  coaching: "what-next",
}
export const PILL_PROMPT_TIMEOUT_MS = 90_000

const TRANSIENT_FAILURE: BusyRegistryResult = { kind: "failed", failureKind: "transient" }

const answered = ({ card, notice, reason }: QuickActionResult): BusyRegistryResult =>
  card ? { kind: "card", card } : { kind: "notice", notice, reason }

const toPromptResult = (
  { prompt, requestId, threadId }: PromptDispatchPayload,
  result: BusyRegistryResult,
): PromptResultPayload => {
  if (result.kind === "failed") {
    return { requestId, prompt, outcome: "failed", body: "", threadId: null, failureKind: result.failureKind }
  }
  const body = result.kind === "card" ? result.card.content : result.notice
  return { requestId, prompt, outcome: "answered", body, threadId, failureKind: null }
}

/** Answers the quick prompts of the desktop's call pill. */
export const usePromptDispatchRelay = (): void => {
  const bridge = useDesktopBridge()
  const registry = use(RegistryContext)
  const busy = useAtomValue(onCallActionBusyRegistryAtom)

  useEffect(() => {
    const timers = new Set<ReturnType<typeof setTimeout>>()

    const answer = async (request: PromptDispatchPayload): Promise<void> => {
      const { presentation, prompt, sessionId, threadId } = request
      const report = (result: BusyRegistryResult) =>
        tellDesktop(bridge, IpcChannel.PromptResult, toPromptResult(request, result))

      getAnalytics().trackEvent("desktop.pill.prompt.activated", { prompt, presentation })
      if (busy.isBusy(threadId)) {
        getAnalytics().trackEvent("desktop.pill.prompt.refused", { prompt, reason: "thread_busy" })
        return report(TRANSIENT_FAILURE)
      }

      const action = PILL_PROMPT_ACTION[prompt]
      busy.started(threadId, action)
      // The timer only frees the thread: the main process has the same limit, and tells the user itself.
      const timer = setTimeout(() => {
        timers.delete(timer)
        busy.settled(threadId, TRANSIENT_FAILURE)
      }, PILL_PROMPT_TIMEOUT_MS)
      timers.add(timer)

      const outcome = await runWrite(registry, () => requestQuickAction(action, sessionId, threadId))
      const hasTimedOut = !timers.delete(timer)
      if (hasTimedOut) return
      clearTimeout(timer)
      const result: BusyRegistryResult = outcome.ok
        ? answered(outcome.value)
        : { kind: "failed", failureKind: failureKindOf(outcome.error) }
      busy.settled(threadId, result)
      report(result)
    }

    const stopListening = bridge.on(IpcChannel.PromptDispatch, PromptDispatchPayload, (request) => void answer(request))
    return () => {
      stopListening()
      // They stay in the set, so that requests still running settle and report.
      timers.forEach((timer) => clearTimeout(timer))
    }
  }, [bridge, busy, registry])
}

/** Mount it once in a page: a second one would find the thread busy and fail every prompt. */
export const PromptDispatchRelay = (): null => {
  usePromptDispatchRelay()
  return null
}
