/*
 * Reacts to the world's call and transcript events in every non-practice call. A call event other
 * than "ended" seeds the agenda and, for a bot call with a thread, starts a whisper session. An
 * "ended" event closes that session before the post-call work begins. Each spoken segment goes to
 * the live suggestions first and then to the agenda tracker.
 */
import { isPractice } from "../calls/call.ts"
import type { SeededPeople, World } from "../world.ts"
import { trackAgenda } from "./agenda-tracker.ts"
import { suggestForLine } from "./live-suggestions.ts"
import { seedPilotReviewAgenda } from "./pilot-review-agenda.ts"
import { processEndedCall } from "./post-call.ts"
import { isSpoken } from "./reading/spoken-lines.ts"
import { endWhisperSession, startWhisperSession } from "./whisper-session.ts"

/** Assists in every call except practice calls, which are scripted. */
export const startCompanion = (world: World, _people: SeededPeople): void => {
  world.on("calls", ({ call, type }) => {
    if (isPractice(call)) return
    if (type === "ended") {
      endWhisperSession(world, call)
      return processEndedCall(world, call)
    }
    seedPilotReviewAgenda(world, call)
    // For a desktop recording, the desktop app starts this session itself.
    if (call.source === "bot" && call.threadId !== null) {
      startWhisperSession(world, call, { botSessionId: call.id, meetingLink: call.link, threadId: call.threadId })
    }
  })

  world.on("transcript", (segment, callId) => {
    // Becomes false for a segment that isn't spoken and undefined for an unknown call id, so the
    // one check below covers both.
    const call = isSpoken(segment) && world.calls.all().find(({ id }) => id === callId)
    if (!call || isPractice(call)) return
    suggestForLine(world, call, segment)
    trackAgenda(world, call, segment)
  })
}
