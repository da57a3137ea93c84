import { PILOT_REVIEW } from "#local/recording-sdk/call-script.ts"
import { MARA, type World } from "../world.ts"

/** Starts a desktop recording of Mara's in a new thread, with an assistant that answers without delay. */
export const beginCall = (world: World, { isPilotReview = false, kind = "meeting" as "meeting" | "practice" } = {}) => {
  Object.assign(world.companion.switches, { suggestionMs: 0, actionMs: 0, tokenMs: 0, summaryMs: 0 })
  const fields = { ownerId: MARA.id, title: "Pilot review", workspaceId: null }
  const thread = isPilotReview
    ? world.threads.forMeeting("event-vessim-freight-pilot-review", fields).thread
    : world.threads.add(fields)
  const call = world.calls.addRecording(MARA.id, { threadId: thread.id, meetingTitle: thread.title }, kind)

  /** Adds a line to the transcript. Repeating an `utteranceId` updates that line. */
  const say = (
    speaker: string,
    text: string,
    { isFinal = true, utteranceId = `line-${call.transcript.length}` } = {},
  ) => world.calls.addUtterance(call, { participantId: speaker, participantName: speaker, text, isFinal, utteranceId })

  /** Adds the lines of the simulated call that end in this period, in milliseconds from its start. */
  const playSimulatedCall = (fromMs = 0, untilMs = Infinity) => {
    for (const step of PILOT_REVIEW.steps) {
      if (step.does !== "say" || step.at + step.lasts < fromMs || step.at + step.lasts >= untilMs) continue
      const [participantId, spokenStartRelative] = [step.who.name, step.at / 1000]
      const speaker = { participantId, participantName: participantId, spokenStartRelative }
      world.calls.addUtterance(call, { ...speaker, text: step.text, isFinal: true, utteranceId: `at-${step.at}` })
    }
  }
  return { call, thread, say, playSimulatedCall }
}
