/*
 * Follows a single run by combining a cached read with live endings. The read gives the run, a
 * newer ending is laid over it, and two effects read again when the automation's refresh epoch
 * rises or an ending needs details the read lacks. Refs remember what was already handled, so one
 * signal doesn't cause repeated reads.
 */
import { useAtomValue } from "@effect/atom-react"
import { useEffect, useEffectEvent, useRef } from "react"
import type { RunId } from "#web/api/automations/automation-ids.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { useAutomationsEnabled } from "../automations-switch.ts"
import { automationRunAtom } from "../client/automation-queries.ts"
import { applyEndingToRun, automationRunEndingsAtom, type RunEnding } from "../live/run-endings.ts"
import { automationRunRefreshEpochAtom } from "../live/use-automation-live-sync.ts"

/** One run, followed live. Its automation's `useAutomationLiveSync` has to be mounted beside it. */
export const useAutomationRunView = (runId: RunId) => {
  const read = useQuery(useAutomationsEnabled() ? automationRunAtom(runId) : null)
  const { data, error, isLoading, isRefreshing, refresh } = read
  const held = data?.run
  const readAt = data?.readAt ?? 0
  const isReading = isLoading || isRefreshing
  const readAgain = useEffectEvent(refresh)

  const epoch = useAtomValue(automationRunRefreshEpochAtom).get(held?.automationId ?? "") ?? 0
  const seenEpoch = useRef<number>(null)
  useEffect(() => {
    // The automation's id is known only from the run. Without this return the epoch of an empty
    // id, 0, would become the baseline, and a real epoch of 3 would look like a rise.
    if (!held) return
    if (seenEpoch.current !== null && epoch > seenEpoch.current) readAgain()
    seenEpoch.current = epoch
  }, [held, epoch])

  const endings = useAtomValue(automationRunEndingsAtom)
  const ending = endings.get(runId)
  const endingBeforeRead = useRef(ending)
  // Allows one extra read per ending, so a run that still comes back unended isn't read in a loop.
  const answered = useRef<RunEnding>(undefined)
  useEffect(() => {
    const arrivedInRead = isReading && ending !== endingBeforeRead.current
    if (!isReading) endingBeforeRead.current = ending
    if (!ending || answered.current === ending) return
    // A live ending carries neither the run's conversation nor its post, and a read of the same moment may predate it.
    const isUnended = held !== undefined && !held.endedAt
    // With an ending received at 1000, an unended run read at 1000 is read again; one read at 900
    // is not, provided it has its `runThreadId`.
    const needsRead = isUnended && (readAt >= ending.receivedAt || !held.runThreadId)
    if (!arrivedInRead && !needsRead) return
    answered.current = ending
    readAgain()
  }, [ending, held, readAt, isReading])

  const notFound = errorTagOf(error) === "AutomationsNotFound"
  return {
    run: held && applyEndingToRun(held, endings, readAt),
    isLoading,
    isRefreshing,
    notFound,
    failed: error !== null && !notFound && !isReading && !held,
    retry: refresh,
  }
}
