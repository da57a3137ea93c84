import { useCallback, useMemo } from "react"
import type { Stage } from "#web/meetings/live/meeting-state.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { gapVariantFor, isCaptureLive, isGapTransient } from "./gap-rules.ts"
import { interleaveInThreadMessages } from "./in-thread-messages.ts"
import { routeLivePrompt, type ThinContext } from "./route-live-prompt.ts"
import { useInThreadPrompts } from "./use-in-thread-prompts.ts"
import { type RepairOptions, useRepairMessageNodes } from "./use-repair-message-nodes.tsx"

export interface LivePromptsOptions extends RepairOptions {
  readonly onCallActionsEnabled: boolean
  readonly stage: Stage | null
  readonly stageSettled: boolean
  readonly persistedMessages: ReadonlyArray<{ readonly id: string }>
  readonly messagesLoading: boolean
  readonly thinContext: ThinContext
}

export type LivePromptOutcome = "thin" | "card"

/** Runs the prompts of a live call, or posts into the thread why it can't. */
export const useLivePrompts = (options: LivePromptsOptions) => {
  const { captureIndicator, onCallActionsEnabled, persistedMessages, stage, stageSettled } = options
  const { beginThinContextMessage, dismissRepairPrompt, inThreadMessages, runGuardingPause } = useInThreadPrompts({
    gapVariant: gapVariantFor({ ...captureIndicator, onCallActionsEnabled, stage, stageSettled }),
    gapTransient: isGapTransient(captureIndicator),
    captureLive: isCaptureLive(captureIndicator),
    isMeetingLive: onCallActionsEnabled && stage === "live",
    anchorMessageIds: useMemo(() => persistedMessages.map(({ id }) => id), [persistedMessages]),
    messagesLoading: options.messagesLoading,
    resetKey: options.threadId,
  })

  /** False when a gap prompt was posted instead. `fallback` runs the prompt in the ordinary way, and says if it did. */
  const runLivePrompt = (
    prompt: { readonly key: string },
    fallback: () => boolean,
    onOutcome?: (outcome?: LivePromptOutcome) => void,
  ): boolean => {
    let outcome: LivePromptOutcome | undefined
    const hasRun = runGuardingPause(() => {
      const route = routeLivePrompt(prompt, { ...options.thinContext, beginThinContextMessage })
      if (route === "answered") outcome = "thin"
      else if (route === "routed" || (route === "none" && fallback())) outcome = "card"
    })
    onOutcome?.(outcome)
    return hasRun
  }

  return {
    runGuardingPause,
    runLivePrompt,
    /** Puts what was posted into the thread's messages, given as the list would show them, with the pending ones. */
    toVisibleMessages: useCallback(
      (threadMessages: ReadonlyArray<DisplayMessage>) => interleaveInThreadMessages(threadMessages, inThreadMessages),
      [inThreadMessages],
    ),
    repairMessageNodes: useRepairMessageNodes(inThreadMessages, dismissRepairPrompt, options),
  }
}
