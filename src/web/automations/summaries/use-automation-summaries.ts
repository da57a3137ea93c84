import { useAtomValue } from "@effect/atom-react"
import { Order } from "effect"
import { Atom } from "effect/reactivity"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { toRead } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useAutomationsEnabled } from "../automations-switch.ts"
import { automationSummariesAtom, readStatus } from "../client/automation-queries.ts"
import { applyRunEnding, automationRunEndingsAtom, latestEndingPerAutomation } from "../live/run-endings.ts"
import { automationRemovalsAtom, isNotRemoved } from "../removal/automation-removals.ts"

export const EMPTY_SUMMARIES: ReadonlyArray<AutomationSummary> = []

interface AutomationLists {
  /** What lists show. */
  readonly summaries: ReadonlyArray<AutomationSummary>
  /** Also those whose deletion is under way: their names are still taken. */
  readonly existing: ReadonlyArray<AutomationSummary>
  readonly deleting: ReadonlySet<string>
}

const NO_LISTS: AutomationLists = { summaries: EMPTY_SUMMARIES, existing: EMPTY_SUMMARIES, deleting: new Set() }

/** Apart from the lists, so that they keep their identity while a refresh runs. */
const answerAtom = Atom.readable((get) => toRead(get(automationSummariesAtom)).data)

const listsAtom = Atom.readable((get): AutomationLists => {
  const [answer, endings, removals] = [get(answerAtom), get(automationRunEndingsAtom), get(automationRemovalsAtom)]
  const deleting = new Set<string>([...removals.values()].filter(isNotRemoved).map(({ id }) => id))
  if (!answer) return { ...NO_LISTS, deleting }
  const latest = latestEndingPerAutomation(endings, answer.readAt)
  const existing = answer.summaries
    .filter(({ automation }) => removals.get(automation.id)?.phase !== "removed")
    .map((summary) => applyRunEnding(summary, latest))
  return { summaries: existing.filter(({ automation }) => !deleting.has(automation.id)), existing, deleting }
})

const noListsAtom = Atom.readable(() => NO_LISTS)

export const useAutomationSummaries = () => {
  const isEnabled = useAutomationsEnabled()
  const read = useQuery(isEnabled ? automationSummariesAtom : null)
  return { ...useAtomValue(isEnabled ? listsAtom : noListsAtom), ...readStatus(read) }
}

export const pinTimeOf = ({ automation }: AutomationSummary): number => automation.pinnedAt?.getTime() ?? 0

/** The latest pin first. Reading it requests the summaries, so read it only while automations are enabled. */
export const pinnedAutomationSummariesAtom = Atom.readable((get) => {
  const pinned = get(listsAtom)
    .summaries.filter(({ automation }) => automation.pinnedAt !== undefined)
    .toSorted((one, other) => pinTimeOf(other) - pinTimeOf(one) || Order.String(other.automation.id, one.automation.id))
  return pinned.length > 0 ? pinned : EMPTY_SUMMARIES
})

/** As the backend last gave them: without live endings, and with the automations that are being deleted. */
export const useServerAutomationSummaries = (): ReadonlyArray<AutomationSummary> =>
  useQuery(useAutomationsEnabled() ? automationSummariesAtom : null).data?.summaries ?? EMPTY_SUMMARIES
