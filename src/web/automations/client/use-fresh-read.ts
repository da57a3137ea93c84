import { useEffect, useEffectEvent, useState } from "react"

type Phase = "waiting" | "awaitingRead" | "reading" | "settled"

const advance = (phase: Phase, isReading: boolean): Phase => {
  if (phase === "waiting" && !isReading) return "awaitingRead"
  if (phase === "awaitingRead" && isReading) return "reading"
  return phase === "reading" && !isReading ? "settled" : phase
}

/**
 * Starts one read when `isWanted` turns true, and tells whether it has ended. A read that is already in flight may
 * predate what the caller wants to see, so it is waited out and doesn't count.
 */
export const useFreshRead = (isWanted: boolean, isReading: boolean, refresh: () => void): boolean => {
  const [held, hold] = useState<Phase>("waiting")
  const phase = isWanted ? advance(held, isReading) : "waiting"
  if (phase !== held) hold(phase)

  const read = useEffectEvent(refresh)
  useEffect(() => {
    if (phase === "awaitingRead") read()
  }, [phase])
  return phase === "settled"
}
