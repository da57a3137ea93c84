import { useReducer, useState } from "react"
import type { RecordingMode } from "#contract/capture/recording-mode.ts"
import { detectMeetingPlatform } from "#contract/meeting-link/platforms.ts"
import { type ToastRequest, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { type ChipAction, chipStateKey, type LinkChip } from "./chip-model.ts"
import { ADD_ORVO_FAILED_TOAST, refusalToast } from "./chip-outcomes.ts"
import type { ChatChipActions } from "./use-chat-chip-actions.ts"

const NOTICES = {
  auto: "Orvo starts transcribing when you join the call.",
  prompt: "When you join, choose Start transcribing on Orvo's prompt.",
  opened_desktop:
    "Trying to open the Orvo desktop app. If it doesn't open, open Orvo on the computer where it's installed.",
  series_only: "This meeting's setting can only be changed for the whole series.",
}

const FAILURE_TOASTS = {
  join_failed: { title: "Couldn't join meeting", description: "Please try again." },
  start_failed: { title: "Couldn't start transcribing. Please try again." },
  start_blocked: null,
}

const logThrown = (error: unknown): void => console.warn("Chat join chip: action failed", { error })

/** Runs what the user chooses on a chip, and answers with a notice under it or with a toast. */
export const useChipHandlers = (actions: ChatChipActions, link: string, threadId: string, chip: LinkChip) => {
  const { showToast } = useGlobalToast()
  const [, redraw] = useReducer((count: number) => count + 1, 0)
  const [shown, setShown] = useState<{ readonly kind: keyof typeof NOTICES; readonly stateKey: string | null }>()
  const stateKey = chipStateKey(chip)
  if (shown && shown.stateKey !== stateKey) setShown(undefined)

  const { surface } = actions
  const platform = detectMeetingPlatform(link)
  const showNotice = (kind: keyof typeof NOTICES) => setShown({ kind, stateKey })
  const showError = (toast: ToastRequest) => showToast({ variant: "error", ...toast })

  const onAction = async (action: ChipAction): Promise<void> => {
    const { trackEvent } = getAnalytics()
    const fail = (reason: string, toast: ToastRequest | null) => {
      trackEvent("callbot.chatchip.join_failed", { platform, action, reason, surface })
      if (toast) showError(toast)
    }
    setShown(undefined)
    trackEvent("callbot.chatchip.action_chosen", { platform, mode: chip.mode, action, surface })
    const outcome = await actions.run(action, link, threadId).catch(logThrown)

    if (!outcome) return fail("join_failed", ADD_ORVO_FAILED_TOAST)
    switch (outcome.kind) {
      case "started":
        return trackEvent("callbot.chatchip.join_succeeded", { platform, action, surface })
      case "waiting_for_call":
        return showNotice(outcome.onJoin)
      case "opened_desktop":
        return showNotice("opened_desktop")
      case "failed":
        return fail(outcome.reason, FAILURE_TOASTS[outcome.reason])
      case "refused":
        if (outcome.reason === "in_flight") return
        redraw()
        return fail(outcome.reason, refusalToast(actions, link, outcome.reason === "mode_changed"))
    }
  }

  const onChangeSetting = async (to: RecordingMode): Promise<void> => {
    setShown(undefined)
    const outcome = (await actions.changeSetting(link, to).catch(logThrown)) ?? "failed"
    getAnalytics().trackEvent("callbot.chatchip.mode_changed", { platform, to, outcome })
    if (outcome === "series_only") showNotice(outcome)
    if (outcome === "failed") showError({ title: "Couldn't change the setting. Please try again." })
  }

  const notice = shown && { text: NOTICES[shown.kind], offersSettings: shown.kind === "series_only" }
  return { notice, onAction, onChangeSetting }
}
