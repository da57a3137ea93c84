import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import type { RunEnding, RunEndings } from "../live/run-endings.ts"

/** Tells one end of a run from another, since a retry ends the same run again. */
export type RunEndSignature =
  | { readonly ended: false }
  /** `inPlace` is the live ending, when the end was taken from that and not from a read. */
  | { readonly ended: true; readonly attemptBase: number; readonly inPlace: RunEnding | undefined }

export const runEndSignature = (run: AutomationRun, ending: RunEnding | undefined): RunEndSignature => {
  if (!run.endedAt) return { ended: false }
  const inPlace = run.endedAt.getTime() === ending?.receivedAt ? ending : undefined
  return { ended: true, attemptBase: run.attemptBase, inPlace }
}

/** An unknown run below a known one is an old run on a later page, not a new one. */
export const isFreshRunEnd = (
  previous: RunEndSignature | undefined,
  attemptBase: number,
  ending: RunEnding | undefined,
  inPlace: RunEnding | undefined,
  afterKnownRun: boolean,
): boolean => {
  if (!previous) return !afterKnownRun
  if (!previous.ended) return true
  if (inPlace && inPlace !== previous.inPlace) return true
  const readConfirmsLiveEnding = ending !== undefined && previous.inPlace === ending
  return attemptBase > previous.attemptBase && !readConfirmsLiveEnding
}

/** Records the runs' signatures in `seen`, and gives the runs that have ended since the last time. */
export const takeFreshRunEnds = (
  seen: Map<string, RunEndSignature>,
  runs: ReadonlyArray<AutomationRun>,
  endings: RunEndings,
): ReadonlyArray<AutomationRun> => {
  let afterKnownRun = false
  return runs.filter((run) => {
    const [previous, ending] = [seen.get(run.id), endings.get(run.id)]
    const signature = runEndSignature(run, ending)
    seen.set(run.id, signature)
    const isFresh =
      signature.ended && isFreshRunEnd(previous, run.attemptBase, ending, signature.inPlace, afterKnownRun)
    afterKnownRun ||= previous !== undefined
    return isFresh
  })
}
