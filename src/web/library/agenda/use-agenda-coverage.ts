import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use, useEffect, useMemo } from "react"
import type { AgendaCoverageChange, AgendaItem, MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import { runWrite } from "#web/api/hooks/write.ts"

interface Mark {
  readonly entryId: string
  readonly covered: boolean
}

interface Coverage {
  /** The answer to the latest successful write. */
  readonly written: MeetingAgenda | null
  /** In the order of the clicks. Each is removed when it is answered. */
  readonly pending: ReadonlyArray<Mark>
  readonly failed: Mark | null
}

/** Keyed by agenda id, so that all views of an agenda show the same marks. */
const coverageAtom = Atom.family((_agendaId: string) =>
  Atom.make<Coverage>({ written: null, pending: [], failed: null }),
)

const withMarks = (agenda: MeetingAgenda, marks: ReadonlyArray<Mark>): MeetingAgenda => {
  const marked = <Entry extends AgendaItem>(entry: Entry): Entry => {
    const mark = marks.findLast(({ entryId }) => entryId === entry.id)
    return mark ? { ...entry, covered: mark.covered } : entry
  }
  const topicMarked = (topic: MeetingAgenda["topics"][number]) => ({ ...marked(topic), items: topic.items.map(marked) })
  return marks.length === 0 ? agenda : { ...agenda, topics: agenda.topics.map(topicMarked) }
}

/** True when the agenda contains the topic or item, and its state differs from the requested one. */
const differsFrom = ({ topics }: MeetingAgenda, mark: Mark): boolean =>
  topics
    .flatMap((topic) => [topic, ...topic.items])
    .some(({ covered, id }) => id === mark.entryId && covered !== mark.covered)

export type SendCoverage = (
  agenda: MeetingAgenda,
  entryId: string,
  body: AgendaCoverageChange,
) => Promise<MeetingAgenda>

/** The user's marks: shown at once, sent one after another, and reconciled with the polls by revision. */
export const useAgendaCoverage = (serverAgenda: MeetingAgenda | null, refresh: () => void, send: SendCoverage) => {
  const registry = use(RegistryContext)
  const atom = coverageAtom(serverAgenda?.id ?? "")
  const { failed, pending, written } = useAtomValue(atom)
  const base = serverAgenda && written && written.revision > serverAgenda.revision ? written : serverAgenda

  const coverageError = base !== null && failed !== null && differsFrom(base, failed)
  const isHealed = failed !== null && !coverageError
  useEffect(() => {
    if (isHealed) registry.update(atom, (held) => ({ ...held, failed: null }))
  }, [atom, isHealed, registry])

  const write = async (agenda: MeetingAgenda, mark: Mark) => {
    const body = { covered: mark.covered, expectedRevision: agenda.revision, operationId: crypto.randomUUID() }
    const knownFailure = registry.get(atom).failed
    registry.update(atom, (held) => ({ ...held, pending: [...held.pending, mark] }))
    const result = await runWrite(registry, () => send(agenda, mark.entryId, body), { key: `agenda:${agenda.id}` })
    if (!result.ok && result.isAbandoned) return
    // At this click, the user didn't know yet that another entry's mark would fail.
    const isUnseen = (failure: Mark | null) => failure !== knownFailure && failure?.entryId !== mark.entryId
    registry.update(atom, (held) => ({
      written: result.ok ? result.value : held.written,
      failed: result.ok ? (isUnseen(held.failed) ? held.failed : null) : mark,
      pending: held.pending.filter((other) => other !== mark),
    }))
    if (result.ok) return
    console.error("Failed to save agenda coverage", result.error)
    refresh()
  }

  return {
    agenda: useMemo(() => base && withMarks(base, pending), [base, pending]),
    setCovered: (entryId: string, covered: boolean): void => void (base && write(base, { entryId, covered })),
    coverageError,
  }
}
