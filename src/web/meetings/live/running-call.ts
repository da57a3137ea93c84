import type { AtomRegistry } from "effect/reactivity"
import type { MeetingSessionSource } from "#web/api/calls/meeting-session.ts"
import { callBotSessionsAtom, liveSessionOfThread } from "../bots/call-bot-sessions.ts"
import { activeMeetingAtom } from "./use-active-meeting.ts"
import { isStillActive } from "./use-is-in-call.ts"

export interface RunningCall {
  readonly source: MeetingSessionSource
  readonly sessionId: string
}

/** The call that a bot or a computer is recording for the thread, as far as this page knows. */
export const runningCallOf = (registry: AtomRegistry.AtomRegistry, threadId: string): RunningCall | null => {
  const sessions = registry.get(callBotSessionsAtom)
  const bot = liveSessionOfThread(sessions, threadId)
  if (bot) return { source: "bot", sessionId: bot.id }
  const active = registry.get(activeMeetingAtom)
  return active?.threadId === threadId && isStillActive(sessions, active)
    ? { source: active.source, sessionId: active.sourceSessionId }
    : null
}
