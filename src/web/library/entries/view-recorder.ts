import type { AgendaLifecycleReport } from "#web/api/agendas/meeting-agenda.ts"
import { parseLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"

/** The minimum time between two records of an open entry whose content keeps changing. */
export const VIEW_RECORD_INTERVAL_MS = 60_000

export type SendView = (ref: EntryRef, close: boolean) => void

type Timer = ReturnType<typeof setTimeout> | undefined

const msUntilNextRecord = (recordedAt: number) => recordedAt + VIEW_RECORD_INTERVAL_MS - Date.now()

/** One continuous display of one entry by one view. */
const makeVisit = (ref: EntryRef, send: SendView) => {
  let shown: string | null = null
  let recorded: string | null = null
  let recordedAt = -Infinity
  let nextRecord: Timer

  const recordIfChanged = () => {
    nextRecord = undefined
    if (shown === recorded) return
    recorded = shown
    recordedAt = Date.now()
    send(ref, false)
  }

  return {
    show: (version: string): void => {
      shown = version
      if (version === recorded || nextRecord !== undefined) return
      const waitMs = msUntilNextRecord(recordedAt)
      if (waitMs > 0) nextRecord = setTimeout(recordIfChanged, waitMs)
      else recordIfChanged()
    },
    finish: (): void => {
      clearTimeout(nextRecord)
      if (recorded !== null) send(ref, true)
    },
  }
}

/** Records the entries that one view shows. They are identified by their encoded reference. */
export const makeViewRecorder = (send: SendView) => {
  let current: ({ readonly key: string } & ReturnType<typeof makeVisit>) | null = null
  let closing: Timer

  const finish = () => {
    current?.finish()
    current = null
  }

  return {
    enter: (key: string | null): void => {
      clearTimeout(closing)
      if (current?.key === key) return
      finish()
      const ref = key === null ? null : parseLibraryEntryRef(key)
      if (key !== null && ref) current = { key, ...makeVisit(ref, send) }
    },
    show: (version: string): void => current?.show(version),
    /** Deferred, so that an effect that is only re-run sends neither a close nor a second open. */
    leave: (): void => void (closing = setTimeout(finish, 0)),
  }
}

/** Records the views of agendas from what their views report. */
export const makeAgendaViewReporter = (send: SendView) => {
  const open = new Map<string, { readonly at: number; next: Timer }>()

  const report = ({ agendaId, kind }: AgendaLifecycleReport): void => {
    const view = open.get(agendaId)
    if (kind === "shown_newer" && view) {
      const waitMs = msUntilNextRecord(view.at)
      if (waitMs > 0) view.next ??= setTimeout(() => report({ agendaId, kind: "opened" }), waitMs)
      if (view.next !== undefined) return
    }
    clearTimeout(view?.next)
    if (kind === "closed") open.delete(agendaId)
    else open.set(agendaId, { at: Date.now(), next: undefined })
    send({ type: "agenda", id: agendaId }, kind === "closed")
  }

  return {
    report,
    stop: (): void => {
      open.forEach(({ next }) => clearTimeout(next))
      open.clear()
    },
  }
}
