import { RegistryContext } from "@effect/atom-react"
import { use, useEffect, useEffectEvent } from "react"
import { threadEventLog, type ThreadLogEvent } from "./thread-event-log.ts"

/** Hands on the events that are appended from now on, without drawing the caller again for each. */
export const useNewThreadEvents = (onEvents: (events: ReadonlyArray<ThreadLogEvent>) => void): void => {
  const registry = use(RegistryContext)
  const report = useEffectEvent(onEvents)
  useEffect(() => {
    let seenSeq = registry.get(threadEventLog).lastSeq
    return registry.subscribe(threadEventLog, ({ entries, lastSeq }) => {
      const unseen = entries.filter(({ seq }) => seq > seenSeq)
      seenSeq = lastSeq
      report(unseen.map(({ event }) => event))
    })
  }, [registry])
}
