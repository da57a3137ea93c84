import type { Cancel, Schedule } from "../../common/timers.ts"
import { SILENCE_SETTLE_MS } from "./pill-level-publisher.ts"

const FLOOR_HANDOVER_MS = SILENCE_SETTLE_MS

type Speaker = string | null

export interface SpeakerFloor {
  readonly observe: (chunk: { readonly speaker: Speaker; readonly isFinal: boolean }) => void
  readonly currentHolder: () => Speaker
  readonly clear: () => void
  readonly dispose: () => void
}

/** Decides whose name the pill shows, so that a passing "mm-hm" doesn't make it flicker. */
export const makeSpeakerFloor = ({
  onFloorChanged,
  scheduleTimeout,
}: {
  readonly onFloorChanged: (speaker: Speaker) => void
  readonly scheduleTimeout: Schedule
}): SpeakerFloor => {
  let disposed = false
  let holder: Speaker = null
  let contender: { readonly speaker: Speaker; readonly cancel: Cancel } | null = null

  const abandonHandover = (): void => {
    contender?.cancel()
    contender = null
  }

  const takeFloor = (speaker: Speaker): void => {
    abandonHandover()
    if (speaker === holder) return
    holder = speaker
    onFloorChanged(speaker)
  }

  const observePartial = (speaker: Speaker): void => {
    if (holder === null || speaker === holder) return takeFloor(speaker)
    if (contender?.speaker === speaker) return
    abandonHandover()
    contender = { speaker, cancel: scheduleTimeout(() => takeFloor(speaker), FLOOR_HANDOVER_MS) }
  }

  return {
    observe: ({ isFinal, speaker }) => {
      if (disposed) return
      if (!isFinal) observePartial(speaker)
      else if (speaker === holder && contender) takeFloor(contender.speaker)
    },
    currentHolder: () => holder,
    clear: () => {
      if (!disposed) takeFloor(null)
    },
    dispose: () => {
      disposed = true
      abandonHandover()
    },
  }
}
