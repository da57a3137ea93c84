import { type ReactNode, useLayoutEffect, useMemo, useRef } from "react"
import { useDesktopRecording } from "#web/desktop/recording/use-desktop-recording.ts"
import { useStartTranscribing } from "#web/desktop/recording/use-start-transcribing.tsx"
import { useCallBotActions } from "#web/meetings/bots/use-call-bot-actions.ts"
import { useThreadStart } from "#web/meetings/capture/use-thread-start.ts"
import type { CaptureIndicatorModel } from "../indicator/use-capture-indicator.ts"
import { CallGapPrompt } from "./call-gap-prompt.tsx"
import { CALL_BOT_PRIMARY_ACTION, RECORDING_ANOTHER_CALL_TEXT, type RepairAction } from "./gap-rules.ts"
import type { InThreadMessage, InThreadMessages } from "./in-thread-messages.ts"
import { ThinContextAnswerCard } from "./thin-context-answer-card.tsx"

export interface RepairOptions {
  readonly threadId: string
  readonly captureIndicator: CaptureIndicatorModel
  /** Brings the bot into the call. */
  readonly onAdd: () => void
  readonly beginNotice: () => (text: string) => void
}

const NO_NODES: ReadonlyMap<string, ReactNode> = new Map()

/** What to draw in place of each in-thread message, by its id. The map changes only when one of them looks different. */
export const useRepairMessageNodes = (
  messages: InThreadMessages,
  dismiss: (id: string) => void,
  { beginNotice, captureIndicator, onAdd, threadId }: RepairOptions,
): ReadonlyMap<string, ReactNode> => {
  const { captureStarting, onResume, onStop, state } = captureIndicator
  const { isStarting, startTranscribing } = useStartTranscribing()
  const threadStart = useThreadStart(threadId)

  const start = () => {
    if (threadStart === null) return
    const postNotice = beginNotice()
    void startTranscribing(threadStart, { onAlreadyRecording: () => postNotice(RECORDING_ANOTHER_CALL_TEXT) })
  }
  const repairs = useRef<Readonly<Record<RepairAction, () => void>>>(null)
  useLayoutEffect(() => {
    repairs.current = { resume: onResume, add: onAdd, remove: onStop, start }
  })

  const resuming = useDesktopRecording().pauseResumeInFlight === "resume"
  const adding = useCallBotActions().isJoining || state === "joining"
  const removing = state === "leaving"
  const starting = isStarting || captureStarting

  return useMemo(() => {
    const inFlight = { resume: resuming, add: adding, remove: removing, start: starting }
    const nodeOf = (message: InThreadMessage) => {
      if (message.kind === "thinContext") {
        return <ThinContextAnswerCard answer={message.answer} firedAt={message.firedAt} />
      }
      const action = CALL_BOT_PRIMARY_ACTION[message.variant]
      return (
        <CallGapPrompt
          variant={message.variant}
          status={message.status}
          pending={message.status === "active" && inFlight[action]}
          onPrimaryAction={() => repairs.current?.[action]()}
          onNotNow={() => dismiss(message.id)}
        />
      )
    }
    return messages.length === 0 ? NO_NODES : new Map(messages.map((message) => [message.id, nodeOf(message)]))
  }, [adding, dismiss, messages, removing, resuming, starting])
}
