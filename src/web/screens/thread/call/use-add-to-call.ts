import { ThreadId } from "#contract/common/identifiers.ts"
import { useCallBotActions } from "#web/meetings/bots/use-call-bot-actions.ts"
import { useQueuedUntilReady } from "#web/threads/practice/use-queued-until-ready.ts"
import type { PracticeActions } from "./use-practice-actions.ts"

interface Options {
  readonly practice: Pick<PracticeActions, "practice" | "record" | "settled">
  readonly meetingLink: string | null
  readonly onNoLink: () => void
}

/** Sends the bot into the thread's call. A click waits until it is known whether that is a practice call. */
export const useAddToCall = (threadId: string, { meetingLink, onNoLink, practice }: Options): (() => void) => {
  const { isJoining, joinCall } = useCallBotActions()
  return useQueuedUntilReady(threadId, practice.settled, () => {
    if (practice.practice) return practice.record("brought_on")
    if (isJoining) return
    if (meetingLink === null) return onNoLink()
    void joinCall({ meetingLink, threadId: ThreadId.make(threadId) })
  })
}
