import { Equal } from "effect"
import { memo, useId, useMemo } from "react"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { LibraryEntry } from "#web/api/library/library-entry.ts"
import { LibraryEntryMenu } from "../entry-views/library-entry-menu.tsx"
import { type DayGroup, groupEntriesByDay, relativeActionTime } from "./entry-days.ts"
import { LibraryPageRow } from "./library-page-row.tsx"
import { useDrawnCount } from "./use-drawn-count.ts"

/** A row's height and the gap after it. */
const ROW_STEP = "[--row-step:3.625rem] sm:[--row-step:3.125rem]"
const heightOf = (rows: number) => `calc(${rows} * var(--row-step))`

/** The browser neither lays it out nor paints it while it is out of view, and its search still finds the text. */
const SKIPPED_OUT_OF_VIEW = "[content-visibility:auto]"

interface RowsProps {
  readonly now: Date
  /** Must keep its identity, or every row is drawn again with each render. */
  readonly onOpen: (ref: EntryRef) => void
}

interface RowProps extends RowsProps {
  readonly entry: LibraryEntry
}

/** Each refresh decodes every entry anew, and the clock brings a new `now`: rows are compared by what they show. */
const looksTheSame = ({ entry, now, onOpen }: RowProps, next: RowProps): boolean =>
  onOpen === next.onOpen &&
  Equal.equals(entry, next.entry) &&
  (now === next.now || relativeActionTime(entry.lastActionAt, now) === relativeActionTime(entry.lastActionAt, next.now))

const Row = memo(function Row({ entry, now, onOpen }: RowProps) {
  return (
    <li className={`h-(--row-step) ${SKIPPED_OUT_OF_VIEW}`}>
      <LibraryPageRow
        entry={entry}
        now={now}
        onOpen={() => onOpen(entry.ref)}
        menu={<LibraryEntryMenu entry={entry} surface="row" />}
      />
    </li>
  )
}, looksTheSame)

interface DayGroupProps extends RowsProps {
  readonly group: DayGroup
  /** How many rows to render. The list's height already reserves space for the rest. */
  readonly drawnCount: number
}

export const LibraryDayGroup = memo(function LibraryDayGroup({ group, drawnCount, ...rows }: DayGroupProps) {
  const headingId = useId()
  return (
    <section aria-labelledby={headingId}>
      <h2 id={headingId} className="mb-2 type-label text-muted-foreground">
        {group.heading}
      </h2>
      <ul className={`-mx-2.5 md:-mr-7 ${SKIPPED_OUT_OF_VIEW}`} style={{ height: heightOf(group.entries.length) }}>
        {group.entries.slice(0, drawnCount).map((entry) => (
          <Row key={encodeLibraryEntryRef(entry.ref)} entry={entry} {...rows} />
        ))}
      </ul>
    </section>
  )
})

/** `start` is the index of the day's first row in the whole list. */
const daysOf = (entries: ReadonlyArray<LibraryEntry>, now: Date) => {
  let end = 0
  return groupEntriesByDay(entries, now).map((group) => {
    const start = end
    end += group.entries.length
    return { group, start }
  })
}

interface DayGroupsProps extends Pick<RowsProps, "onOpen"> {
  readonly entries: ReadonlyArray<LibraryEntry>
}

/** Memoised, so that typing in the search field doesn't touch the list. */
export const LibraryDayGroups = memo(function LibraryDayGroups({ entries, onOpen }: DayGroupsProps) {
  const now = useClock()
  const days = useMemo(() => daysOf(entries, now), [entries, now])
  const drawnCount = useDrawnCount(entries.length)
  return (
    <div className={`flex flex-col gap-6 ${ROW_STEP}`}>
      {days.map(({ group, start }) => (
        <LibraryDayGroup
          key={group.key}
          group={group}
          drawnCount={Math.max(0, Math.min(drawnCount - start, group.entries.length))}
          now={now}
          onOpen={onOpen}
        />
      ))}
    </div>
  )
})
