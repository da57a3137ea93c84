/*
 * Keeps automation data current while a view is mounted, by reading again at an interval, on
 * window focus and when live events call for it. There is one sync for each automation id, and one
 * for views without an id. A batch of events is compared with what is loaded at that moment, its
 * endings are stored in the shared atom, and then only the reads that need it are refreshed.
 */
import { useAtomMount, useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import { repeatEvery } from "#web/api/hooks/polling.ts"
import { toRead } from "#web/api/hooks/read.ts"
import type { UserThreadEvent } from "#web/api/threads/thread-events.ts"
import { makeListenerSet } from "#web/base/listener-set.ts"
import { useAutomationsEnabled } from "../automations-switch.ts"
import { automationSummariesAtom } from "../client/automation-queries.ts"
import { automationRunsReader } from "../runs/automation-runs-reader.ts"
import { reduceAutomationEvents } from "./automation-events.ts"
import { automationRunEndingsAtom } from "./run-endings.ts"

export const AUTOMATION_REFRESH_INTERVAL_MS = 30_000

/** By automation id. The counter grows whenever the automation's open run must be read again. */
export const automationRunRefreshEpochAtom = Atom.keepAlive(Atom.make<ReadonlyMap<string, number>>(new Map()))

/**
 * Kept alive so that the sender and all syncs go on using the same listener set.
 */
const userEventsAtom = Atom.keepAlive(Atom.make(() => makeListenerSet<ReadonlyArray<UserThreadEvent>>()))

/** The shell, which owns the user's event stream, passes each new batch to this function. */
export const useForwardUserEvents = () => useAtomValue(userEventsAtom).emit

const syncOf = Atom.family((automationId: AutomationId | undefined) =>
  Atom.make((get) => {
    const { registry } = get
    const reader = automationId && automationRunsReader(automationId)
    get.mount(automationSummariesAtom)
    get.mount(automationRunEndingsAtom)
    if (reader) get.mount(reader.read)

    // A flag that is left out counts as true, so an empty object refreshes everything.
    const refresh = ({ refetchSummaries = true, refetchRuns = true, refetchRun = true }) => {
      if (refetchSummaries) registry.refresh(automationSummariesAtom)
      if (refetchRuns && reader) registry.refresh(reader.read)
      if (!refetchRun || !automationId) return
      registry.update(automationRunRefreshEpochAtom, (epochs) =>
        new Map(epochs).set(automationId, (epochs.get(automationId) ?? 0) + 1),
      )
    }
    const refreshAll = () => refresh({})

    const onEvents = (events: ReadonlyArray<UserThreadEvent>) => {
      // Reading through the registry, not through `get`, adds no dependency. Otherwise each new
      // answer would rebuild the sync, with its timer and listeners.
      const summaries = registry.get(automationSummariesAtom)
      const { endingUpdates, ...refetches } = reduceAutomationEvents(events, Date.now(), automationId, {
        summaries: toRead(summaries).data?.summaries ?? [],
        summariesWaiting: summaries.waiting,
        runPages: reader ? [{ runs: registry.get(reader.shownRuns) }] : [],
        runsWaiting: reader ? registry.get(reader.read).waiting : false,
      })
      // The updates run in the order of the events, since a start drops an ending and a later end
      // adds one.
      for (const update of endingUpdates) registry.update(automationRunEndingsAtom, update)
      refresh(refetches)
    }

    // `once` reads the set without subscribing to it. What `add` returns runs when the sync is
    // disposed, so no listener is left behind.
    get.addFinalizer(get.once(userEventsAtom).add(onEvents))
    repeatEvery(get, AUTOMATION_REFRESH_INTERVAL_MS, refreshAll)
    window.addEventListener("focus", refreshAll)
    get.addFinalizer(() => window.removeEventListener("focus", refreshAll))
  }),
)

/**
 * Hooks can't be called conditionally, so with automations off this atom, which does nothing, is
 * mounted in place of a sync.
 */
const noSync = Atom.readable((): void => {})

/** Keeps the summaries current and, given an automation, its runs. Views that watch the same one share a sync. */
export const useAutomationLiveSync = (automationId?: AutomationId): void =>
  useAtomMount(useAutomationsEnabled() ? syncOf(automationId) : noSync)
