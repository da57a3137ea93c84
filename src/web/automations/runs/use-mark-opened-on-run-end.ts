import { useAtomValue } from "@effect/atom-react"
import { useEffect, useEffectEvent, useMemo, useRef } from "react"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import { automationRunEndingsAtom } from "../live/run-endings.ts"
import { type RunEndSignature, takeFreshRunEnds } from "./run-end-signature.ts"
import { useAutomationRuns } from "./use-automation-runs.ts"

/** The first runs seen under a key only set the baseline. Null runs are not loaded yet. */
const useFreshRunEnds = (
  key: string | undefined,
  runs: ReadonlyArray<AutomationRun> | null,
  onEnded: (ended: ReadonlyArray<AutomationRun>) => void,
) => {
  const endings = useAtomValue(automationRunEndingsAtom)
  const watch = useRef<{ readonly key: typeof key; readonly seen: Map<string, RunEndSignature> }>(null)
  const report = useEffectEvent(onEnded)
  useEffect(() => {
    if (!runs) return
    const known = watch.current?.key === key ? watch.current : null
    watch.current = known ?? { key, seen: new Map() }
    const ended = takeFreshRunEnds(watch.current.seen, runs, endings)
    if (known && ended.length > 0) report(ended)
  }, [key, runs, endings])
}

/** A run that ends while its page or its automation's page is shown has been seen, and mustn't stay unread. */
export const useMarkOpenedOnRunEnd = (
  automationId: AutomationId,
  markAgain: () => void,
  openRun?: AutomationRun,
): void => {
  const openRuns = useMemo(() => (openRun ? [openRun] : null), [openRun])
  useFreshRunEnds(openRun?.id, openRuns, () => markAgain())

  const { failed, isLoading, runs } = useAutomationRuns(automationId)
  useFreshRunEnds(automationId, isLoading || failed ? null : runs, (ended) => {
    if (ended.some(({ id }) => id !== openRun?.id)) markAgain()
  })
}
