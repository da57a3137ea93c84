import type { DesktopParticipantEvent, TranscriptChunk } from "#contract/capture/transcript.ts"
import type { Unsubscribe } from "../../common/listener-registry.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { OrchestratorDeps } from "./collaborators.ts"

const MAX_HELD_PARTICIPANT_EVENTS = 200

type Deps = Pick<OrchestratorDeps, "audio" | "participantEventRelay" | "runFork" | "transcriptRelay">

interface Hold {
  readonly generation: number
  readonly unsubscribes: Array<Unsubscribe>
  sessionId: string | null
  /** Needs no limit, because chunks are held only until the request that creates the session has completed. */
  readonly heldChunks: Array<TranscriptChunk>
  readonly heldParticipantEvents: Array<DesktopParticipantEvent>
  participantHoldOverflowed: boolean
}

/**
 * Forwards the capture's transcript and participant events to the relays. The capture starts before its backend session
 * exists, so the first events are held until there is a session to send them to.
 */
export const makeCaptureFeeds = ({ audio, participantEventRelay, runFork, transcriptRelay }: Deps) => {
  let hold: Hold | null = null

  const unwire = (): void => {
    for (const unsubscribe of hold?.unsubscribes ?? []) unsubscribe()
    hold = null
  }

  const holdTranscript = (generation: number, observe?: (chunk: TranscriptChunk) => void): Hold => {
    unwire()
    const own: Hold = {
      generation,
      unsubscribes: [],
      sessionId: null,
      heldChunks: [],
      heldParticipantEvents: [],
      participantHoldOverflowed: false,
    }
    own.unsubscribes.push(
      audio.onTranscript((chunk) => {
        observe?.(chunk)
        if (own.sessionId === null) own.heldChunks.push(chunk)
        else transcriptRelay.send(chunk)
      }),
    )
    hold = own
    return own
  }

  const takeParticipantEvent = (own: Hold, event: DesktopParticipantEvent) => {
    if (own.sessionId !== null) participantEventRelay.send(own.sessionId, event)
    else if (own.heldParticipantEvents.length < MAX_HELD_PARTICIPANT_EVENTS) own.heldParticipantEvents.push(event)
    else if (!own.participantHoldOverflowed) {
      own.participantHoldOverflowed = true
      runFork(logWarning("desktop.participant_event.hold_full", { maxHeld: MAX_HELD_PARTICIPANT_EVENTS }))
    }
  }

  return {
    unwire,
    isHeldFor: (generation: number): boolean => hold?.generation === generation,

    holdTranscriptOnly: (generation: number, observe: (chunk: TranscriptChunk) => void): void =>
      void holdTranscript(generation, observe),

    hold: (generation: number): void => {
      const own = holdTranscript(generation)
      own.unsubscribes.push(audio.onParticipantEvent((event) => takeParticipantEvent(own, event)))
    },

    /** The transcript relay must be bound to the session already. */
    wire: (sessionId: string, generation: number): void => {
      if (hold?.generation !== generation) {
        runFork(logWarning("desktop.participant_event.no_hold_to_wire", { sessionId }))
        return
      }
      hold.sessionId = sessionId
      for (const event of hold.heldParticipantEvents.splice(0)) participantEventRelay.send(sessionId, event)
      for (const chunk of hold.heldChunks.splice(0)) transcriptRelay.send(chunk)
    },

    release: (generation: number): void => {
      if (hold?.generation === generation) unwire()
    },
  }
}
export type CaptureFeeds = ReturnType<typeof makeCaptureFeeds>
