/*
 * Turns a buyer's question or objection into a detection and, after a delay, a suggestion for the
 * seller. suggestForLine decides whether the line deserves one, and stores the detection. It then
 * passes the detection and the moment to suggest, which writes the advice, records its usage and
 * publishes it. The companion store is the shared state: its earlier detections prevent
 * repetitions.
 */
import { randomUUID } from "node:crypto"
import type { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import { BotSessionId } from "#contract/common/identifiers.ts"
import type { DetectionEvent } from "#web/api/assistance/whisper-events.ts"
import type { Call } from "../calls/call.ts"
import { isoTime } from "../time.ts"
import type { World } from "../world.ts"
import { adviceFor, type Moment, momentIn } from "./reading/moments.ts"
import { toSpokenLine } from "./reading/spoken-lines.ts"

const suggest = (world: World, call: Call, detection: DetectionEvent, moment: Moment): void => {
  const { category, quote, speaker } = detection
  const [id, content] = [randomUUID(), adviceFor(moment)]
  world.usage.record({
    userId: call.ownerId,
    operation: "whisper_generation",
    prompt: moment.line.text,
    reply: content,
  })

  // The message is stored before the suggestion is published, because threads reload at that event. Without on-call
  // actions, threads have no card for suggestions.
  const thread = world.isFlagOn("on_call_actions_enabled") && world.threads.all.find(({ id }) => id === call.threadId)
  const card = { suggestionId: id, category, quotedContext: quote, quotedSpeaker: speaker, botSessionId: call.id }
  // The value is false if the flag is off, and undefined if the call's thread isn't found. Either
  // way, the suggestion is still saved below.
  if (thread) {
    world.threads.addMessage(thread, {
      role: "assistant",
      content,
      actions: [{ type: "live_call_suggestion", ...card }],
    })
  }
  world.companion.saveSuggestion({
    id,
    botSessionId: BotSessionId.make(call.id),
    detectionId: detection.id,
    type: category === "question" ? "question_answer" : "objection_handle",
    reasoning: moment.play.background,
    content,
    timestamp: isoTime(world.now()),
    dismissed: false,
  })
}

/** For a buyer's question or objection, adds a detection immediately and a suggestion a moment later. */
export const suggestForLine = (world: World, call: Call, segment: TranscriptSegmentMessage): void => {
  const { companion } = world
  const moment = momentIn(toSpokenLine(world, call, segment))
  // Only a session that was explicitly ended stops suggestions. A call for which none was started
  // still gets them.
  if (!moment || call.whisper?.status === "ended") return
  const { category, line, play, quote } = moment
  const { proactiveObjectionsEnabled, proactiveQuestionsEnabled } = companion.preferencesOf(call.ownerId)
  if (!(category === "question" ? proactiveQuestionsEnabled : proactiveObjectionsEnabled)) return

  // A corrected line keeps its position, so it isn't detected twice.
  const turn = call.transcript.lastIndexOf(segment)
  const earlier = [...companion.of(call.id).detections.values()]
  // Either match is enough. The turn catches a corrected line whose words have changed, and the
  // quote catches the same words spoken again in a later line.
  if (earlier.some((detection) => detection.turn === turn || detection.quote === quote)) return

  const detection: DetectionEvent = {
    id: randomUUID(),
    botSessionId: call.id,
    organizationId: segment.organizationId,
    category,
    quote,
    speaker: line.speaker,
    topic: play.topic,
    reasoning: `The buyer raised ${category === "question" ? "a question" : "an objection"}.`,
    turn,
    detectedAt: isoTime(world.now()),
    participantRole: "buyer",
    langsmithDetectRunId: randomUUID(),
  }
  // The detection is stored before the delay starts, so a repetition during the delay already
  // finds it.
  companion.addDetection(detection)
  world.after(companion.switches.suggestionMs, () => suggest(world, call, detection, moment))
}
