import { compareThreadNavEntries, isBeyondLoadedPages, type ThreadNavModel } from "./thread-nav-model.ts"

export interface ThreadNavRow {
  readonly id: string
  readonly kind: "thread"
  readonly title: string
  readonly unread: boolean
  readonly active: boolean
  readonly workspaceId: string | null
}

export interface PinnedThreadNavRow extends ThreadNavRow {
  readonly pinnedAt: number
}

export interface ThreadNavRows {
  readonly pinned: ReadonlyArray<PinnedThreadNavRow>
  readonly recents: ReadonlyArray<ThreadNavRow>
}

export const NO_ROWS: ThreadNavRows = { pinned: [], recents: [] }

export interface NavView {
  readonly openThreadId: string | null
  /** The open thread, while the user can see it. */
  readonly viewedThreadId: string | null
  readonly newThreadId: string | null
  readonly hiddenIds: Pick<ReadonlySet<string>, "has">
}

export const projectThreadNavRows = (
  model: ThreadNavModel,
  { openThreadId, viewedThreadId, newThreadId, hiddenIds }: NavView,
): ThreadNavRows => {
  const asSeen = <A extends Pick<ThreadNavRow, "id" | "unread">>(entry: A): A =>
    entry.id === viewedThreadId ? { ...entry, unread: false } : entry
  const toRow = ({ id, title, unread, workspaceId }: Omit<ThreadNavRow, "kind" | "active">): ThreadNavRow => ({
    id,
    kind: "thread",
    title,
    unread,
    active: id === openThreadId,
    workspaceId,
  })

  const pinnedIds = new Set(model.pinned.map(({ id }) => id))
  const recents = model.recents
    .filter(({ id }) => !hiddenIds.has(id) && !pinnedIds.has(id))
    .map(asSeen)
    .filter((entry) => entry.id === newThreadId || entry.id === openThreadId || !isBeyondLoadedPages(model, entry))
    .toSorted(
      (one, other) =>
        Number(other.id === newThreadId) - Number(one.id === newThreadId) || compareThreadNavEntries(one, other),
    )

  return {
    pinned: model.pinned
      .filter(({ id }) => !hiddenIds.has(id))
      .map((entry) => Object.assign(toRow(asSeen(entry)), { pinnedAt: entry.pinnedAt })),
    recents: recents.map(toRow),
  }
}

const isSameRow = <Row extends ThreadNavRow>(one: Row, other: Row): boolean =>
  (Object.keys(one) as Array<keyof Row>).every((field) => one[field] === other[field])

const reuseList = <Row extends ThreadNavRow>(previous: ReadonlyArray<Row>, next: ReadonlyArray<Row>) => {
  const byId = new Map(previous.map((row) => [row.id, row]))
  const rows = next.map((row) => {
    const old = byId.get(row.id)
    return old && isSameRow(old, row) ? old : row
  })
  return rows.length === previous.length && rows.every((row, index) => row === previous[index]) ? previous : rows
}

/** Keeps the identity of whatever hasn't changed, so that an event redraws only the rows that it touched. */
export const reuseUnchangedRows = (previous: ThreadNavRows, next: ThreadNavRows): ThreadNavRows => {
  const pinned = reuseList(previous.pinned, next.pinned)
  const recents = reuseList(previous.recents, next.recents)
  return pinned === previous.pinned && recents === previous.recents ? previous : { pinned, recents }
}
