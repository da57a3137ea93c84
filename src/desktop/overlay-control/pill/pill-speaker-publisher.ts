import type { Schedule } from "../../common/timers.ts"
import { makeThrottle, type Publisher } from "./throttle.ts"

/** Throttles the speaker's name and drops repeats. Null means that nobody is speaking, and is sent too. */
export const makePillSpeakerPublisher = ({
  scheduleTimeout,
  sendSpeaker,
}: {
  readonly sendSpeaker: (speaker: string | null) => void
  readonly scheduleTimeout: Schedule
}): Publisher<string | null> => {
  let lastSent: string | null | undefined

  return makeThrottle<string | null>({
    scheduleTimeout,
    isWorthSending: (speaker) => speaker !== lastSent,
    send: (speaker) => {
      lastSent = speaker
      sendSpeaker(speaker)
    },
  })
}
