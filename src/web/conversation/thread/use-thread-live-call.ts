/*
 * Decides whether a thread belongs to a running call, and whether its empty state may be drawn
 * yet. A call is found through the active meeting or through a bot's session, and either is
 * enough. Without one, the answer counts as known when the sessions are restored and the meeting
 * is read, or has been waited for long enough.
 */
import { useAtomValue } from "@effect/atom-react"
import { useEffect, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { callBotSessionsAtom, findThreadCallSession } from "#web/meetings/bots/call-bot-sessions.ts"
import { sessionsRestoredAtom } from "#web/meetings/bots/use-global-session-restore.ts"
import { useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"

export const LIVE_CALL_GREETINGS: ReadonlyArray<string> = [
  `${PRODUCT_NAME} is in the call.`,
  "I'm with you on this call.",
  "I'm listening — how can I help?",
  "Tuned in. What do you need?",
  "I've got your back.",
  "Right here when you need me.",
  "Ready when you are.",
  "How can I help on this call?",
  "What do you need right now?",
  "What can I pull up for you?",
  "Let's run this play together.",
  "Let's make this call count.",
  "Need a hand?",
  "Quick assist?",
]

/** An empty thread waits this long to learn whether it has a call. */
export const ACTIVE_MEETING_WAIT_MS = 5000

const greetingFor = (threadId: string) => ({
  threadId,
  heading: LIVE_CALL_GREETINGS[Math.floor(Math.random() * LIVE_CALL_GREETINGS.length)]!,
})

/** Whether a thread has a call, and whether that is known well enough to draw its empty state. */
export const useThreadLiveCall = (threadId: string) => {
  const { activeMeeting, isLoading } = useActiveMeeting()
  const sessions = useAtomValue(callBotSessionsAtom)
  const areSessionsRestored = useAtomValue(sessionsRestoredAtom)

  // Never set back to false, so once the wait has run out, a later load doesn't hide the empty
  // state again.
  const [hasWaitedEnough, setWaitedEnough] = useState(false)
  useEffect(() => {
    if (!isLoading) return
    const timer = setTimeout(() => setWaitedEnough(true), ACTIVE_MEETING_WAIT_MS)
    return () => clearTimeout(timer)
  }, [isLoading])

  const [greeting, setGreeting] = useState(() => greetingFor(threadId))
  // A new greeting is picked only for another thread. Picking one in each render would make the
  // heading change while it is read.
  if (greeting.threadId !== threadId) setGreeting(greetingFor(threadId))

  const hasLiveCall = activeMeeting?.threadId === threadId || findThreadCallSession(sessions, threadId) !== null
  const canRender = hasLiveCall || (areSessionsRestored && (!isLoading || hasWaitedEnough))
  return { hasLiveCall, canRender, heading: greeting.heading }
}
