import { useMemo } from "react"
import type { CompanionCallStatus } from "#web/api/assistance/companion.ts"
import { IN_CALL_PROMPTS, type InCallPrompt } from "#web/api/assistance/in-call-prompts.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import type { QuickAction } from "#web/companion/actions/quick-actions.ts"
import { hotkeyLabel, hotkeyPlatform } from "#web/companion/prompts/hotkey-label.ts"
import type { LivePromptOutcome, useLivePrompts } from "#web/companion/prompts/use-live-prompts.ts"
import { usePromptHotkeys } from "#web/companion/prompts/use-prompt-hotkeys.ts"
import type { ComposerPrompt } from "#web/conversation/composer/prompts/composer-prompt.ts"
import { usePracticeEventProps } from "#web/threads/practice/use-practice-call.ts"
import { useQueuedUntilReady } from "#web/threads/practice/use-queued-until-ready.ts"
import type { PracticeActions } from "./use-practice-actions.ts"

interface Options {
  readonly threadId: string
  readonly surface: "chat" | "panel"
  readonly callState: CompanionCallStatus | null
  readonly isLive: boolean
  readonly isQuestionOpen: boolean
  readonly isDisabled: boolean
  readonly runningAction: QuickAction | null
  readonly practice: PracticeActions
  readonly runLivePrompt: ReturnType<typeof useLivePrompts>["runLivePrompt"]
  readonly runQuickAction: (action: QuickAction) => boolean
  readonly send: (text: string) => boolean
}

const NO_PROMPTS: ReadonlyArray<ComposerPrompt> = []

/** The prompts of a live call, as the composer's chips and as the desktop app's global shortcuts. */
export const useLivePromptChips = (options: Options): ReadonlyArray<ComposerPrompt> => {
  const { isDisabled, isLive, isQuestionOpen, practice, runningAction, threadId } = options

  const practiceProps = usePracticeEventProps(threadId)
  const report = useQueuedUntilReady(
    threadId,
    practice.settled,
    (chipId: string, callState: CompanionCallStatus | null, answer?: LivePromptOutcome) =>
      getAnalytics().trackEvent("meeting_companion.chip_clicked", {
        chipId,
        callState,
        surface: options.surface,
        ...(answer && { answer }),
        ...practiceProps,
      }),
  )
  const { select } = useStableHandlers({
    select: (prompt: InCallPrompt): boolean => {
      if (prompt.key === "what-next") practice.record("help_me_respond")
      return options.runLivePrompt(
        prompt,
        () => (prompt.kind === "action" ? options.runQuickAction(prompt.key) : options.send(prompt.prompt)),
        (answer) => report(prompt.key, options.callState, answer),
      )
    },
  })

  usePromptHotkeys({
    threadId,
    enabled: isLive,
    onPrompt: (key) => {
      const prompt = IN_CALL_PROMPTS.find((one) => one.key === key)
      if (prompt && !isQuestionOpen) select(prompt)
    },
  })

  return useMemo(() => {
    if (!isLive || isQuestionOpen) return NO_PROMPTS
    const platform = hotkeyPlatform()
    return IN_CALL_PROMPTS.map((prompt) => ({
      key: prompt.key,
      label: prompt.label,
      hotkeyLabel: prompt.hotkey === null ? undefined : hotkeyLabel(prompt.hotkey, platform),
      busy: runningAction === prompt.key,
      disabled: isDisabled,
      onSelect: () => select(prompt),
    }))
  }, [isDisabled, isLive, isQuestionOpen, runningAction, select])
}
