import type { AutomationRunList } from "#web/api/automations/automation-run.ts"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import type { UserThreadEvent } from "#web/api/threads/thread-events.ts"
import { addRunEnding, dropRunEnding, type RunEnding, type RunEndings } from "./run-endings.ts"

type Reaction = { readonly kind: "none" | "refetch" } | { readonly kind: "ending"; readonly ending: RunEnding }

export const automationEventReaction = (event: UserThreadEvent, now: number): Reaction => {
  // The assistant may have written in the thread of a run.
  if (event.type === "thread_activity") return { kind: event.fromOrvo ? "refetch" : "none" }
  if (event.type !== "automation_run") return { kind: "none" }
  if (event.phase === "started") return { kind: "refetch" }
  const { automationId, ending, runId } = event
  return { kind: "ending", ending: { automationId, runId, ending, receivedAt: now } }
}

/** Whether the event may have changed the automation's runs in a way that only a read can show. */
export const eventTouchesAutomation = (event: UserThreadEvent, automationId: string): boolean =>
  event.type === "automation_run"
    ? event.automationId === automationId && event.phase === "started"
    : event.type === "thread_activity" && event.fromOrvo

export const runPagesContain = (pages: ReadonlyArray<AutomationRunList>, runId: string): boolean =>
  pages.some(({ runs }) => runs.some(({ id }) => id === runId))

export const summariesShowRun = (summaries: ReadonlyArray<AutomationSummary>, ended: RunEnding): boolean =>
  summaries.some(({ automation, lastRun }) => automation.id === ended.automationId && lastRun?.id === ended.runId)

type EndingUpdate = (endings: RunEndings) => RunEndings

export const runEndingUpdates = (events: ReadonlyArray<UserThreadEvent>, now: number): ReadonlyArray<EndingUpdate> =>
  events.flatMap((event, index): ReadonlyArray<EndingUpdate> => {
    if (event.type !== "automation_run") return []
    const reaction = automationEventReaction(event, now)
    if (reaction.kind === "ending") return [(endings) => addRunEnding(endings, reaction.ending)]
    // Another listener may have processed these events already, and then the held ending is the new one.
    const endsLater = (held: RunEnding | undefined) =>
      events.slice(index + 1).some((later) => "ending" in later && later.ending === held?.ending)
    return [(endings) => (endsLater(endings.get(event.runId)) ? endings : dropRunEnding(endings, event.runId))]
  })

export interface SyncView {
  /** As the backend listed them, without live endings. */
  readonly summaries: ReadonlyArray<AutomationSummary>
  readonly summariesWaiting: boolean
  readonly runPages: ReadonlyArray<AutomationRunList>
  readonly runsWaiting: boolean
}

/** A read in flight may still answer that the run is under way, and would hide its ending, so it is repeated. */
export const reduceAutomationEvents = (
  events: ReadonlyArray<UserThreadEvent>,
  now: number,
  automationId: string | undefined,
  view: SyncView,
) => {
  const reactions = events.map((event) => automationEventReaction(event, now))
  const endings = reactions.flatMap((reaction) => (reaction.kind === "ending" ? [reaction.ending] : []))
  const isTouched = automationId !== undefined && events.some((event) => eventTouchesAutomation(event, automationId))
  return {
    refetchSummaries:
      reactions.some(({ kind }) => kind === "refetch") ||
      endings.some((ended) => view.summariesWaiting || !summariesShowRun(view.summaries, ended)),
    refetchRuns:
      isTouched ||
      endings
        .filter((ended) => ended.automationId === automationId)
        .some(({ runId }) => view.runsWaiting || !runPagesContain(view.runPages, runId)),
    refetchRun: isTouched,
    endingUpdates: runEndingUpdates(events, now),
  }
}
