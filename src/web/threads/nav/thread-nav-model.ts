import type { ThreadNav } from "#web/api/threads/thread-nav.ts"
import type { ThreadLogEvent, ThreadStarted } from "../events/thread-event-log.ts"

interface Entry {
  readonly id: string
  readonly title: string
  readonly unread: boolean
  readonly workspaceId: string | null
}

export interface PinnedEntry extends Entry {
  readonly pinnedAt: number
}

interface RecentEntry extends Entry {
  readonly lastMessageAt: number
  /** The title came with the notice of the thread's creation; the page that created it may know a better one. */
  readonly hasCreationTitle: boolean
}

export interface ThreadNavModel {
  readonly pinned: ReadonlyArray<PinnedEntry>
  readonly recents: ReadonlyArray<RecentEntry>
  readonly nextCursor: string | null
  /** The last entry as it was loaded, while more pages exist. What sorts after it belongs to one of those. */
  readonly pageEnd: RecentEntry | null
  readonly orvoActivityAt: ReadonlyMap<string, number>
  /** Up to where each thread was read. Activity and read marks come by different ways, so either may be late. */
  readonly readUpTo: ReadonlyMap<string, number>
  /** Titles that arrived before their thread did. */
  readonly systemTitles: ReadonlyMap<string, string>
}

type SortKey = Pick<RecentEntry, "id" | "unread" | "lastMessageAt">

export const compareIdsDescending = (one: string, other: string): number => Number(one < other) - Number(one > other)

/** The backend's order: unread first, then the newest. */
export const compareThreadNavEntries = (one: SortKey, other: SortKey): number =>
  Number(other.unread) - Number(one.unread) ||
  other.lastMessageAt - one.lastMessageAt ||
  compareIdsDescending(one.id, other.id)

export const isBeyondLoadedPages = ({ pageEnd }: ThreadNavModel, entry: SortKey): boolean =>
  pageEnd !== null && compareThreadNavEntries(entry, pageEnd) > 0

export const buildThreadNavModel = (base: ThreadNav, extraPages: ReadonlyArray<ThreadNav>): ThreadNavModel => {
  const byId = new Map<string, RecentEntry>()
  for (const row of [base, ...extraPages].flatMap((page) => page.recents)) {
    if (byId.has(row.id)) continue
    byId.set(row.id, { ...row, lastMessageAt: Date.parse(row.lastMessageAt), hasCreationTitle: false })
  }
  const recents = [...byId.values()]
  const { nextCursor } = extraPages.at(-1) ?? base
  return {
    pinned: base.pinned.map((row) => ({ ...row, pinnedAt: Date.parse(row.pinnedAt) })),
    recents,
    nextCursor,
    pageEnd: nextCursor === null ? null : (recents.at(-1) ?? null),
    orvoActivityAt: new Map(),
    readUpTo: new Map(),
    systemTitles: new Map(),
  }
}

interface Reduction {
  readonly model: ThreadNavModel
  /** The model can't follow this event by itself. */
  readonly refetch: boolean
  /** The event is about a thread that the model lacks, and that belongs among the loaded ones. */
  readonly unlistedThreadId?: string
}

type EventOf<Type> = Extract<ThreadLogEvent, { readonly type: Type }>

const recentOf = (model: ThreadNavModel, id: string) => model.recents.find((entry) => entry.id === id)

export const isListed = (model: ThreadNavModel, id: string): boolean =>
  model.pinned.some((entry) => entry.id === id) || recentOf(model, id) !== undefined

const hasUnreadActivity = ({ orvoActivityAt, readUpTo }: ThreadNavModel, id: string): boolean =>
  (orvoActivityAt.get(id) ?? -Infinity) > (readUpTo.get(id) ?? -Infinity)

/** With the time of something that has happened in a thread, unless a later time is known. */
const withTime = (times: ReadonlyMap<string, number>, id: string, at: number): ReadonlyMap<string, number> =>
  new Map(times).set(id, Math.max(at, times.get(id) ?? at))

const changeIn = <A extends Entry>(list: ReadonlyArray<A>, id: string, change: (entry: A) => A) => {
  const index = list.findIndex((entry) => entry.id === id)
  return index < 0 ? list : list.with(index, change(list[index]!))
}

/** Changes a thread in both lists; `recentOnly` adds what only the recents know of it. */
const changeThread = (
  model: ThreadNavModel,
  id: string,
  change: Partial<Entry>,
  recentOnly?: (entry: RecentEntry) => Partial<RecentEntry>,
): ThreadNavModel => ({
  ...model,
  pinned: changeIn(model.pinned, id, (entry) => ({ ...entry, ...change })),
  recents: changeIn(model.recents, id, (entry) => ({ ...entry, ...change, ...recentOnly?.(entry) })),
})

const retitle = (model: ThreadNavModel, id: string, title: string) =>
  changeThread(model, id, { title }, () => ({ hasCreationTitle: false }))

const insert = (
  model: ThreadNavModel,
  { threadId: id, title, startedAt, workspaceId }: Omit<ThreadStarted, "type">,
  isCreationTitle: boolean,
): ThreadNavModel => {
  const entry: RecentEntry = {
    id,
    workspaceId,
    title: model.systemTitles.get(id) ?? title,
    unread: hasUnreadActivity(model, id),
    lastMessageAt: Math.max(Date.parse(startedAt), model.orvoActivityAt.get(id) ?? 0),
    hasCreationTitle: isCreationTitle && !model.systemTitles.has(id),
  }
  return { ...model, recents: [entry, ...model.recents] }
}

const afterActivity = (before: ThreadNavModel, event: EventOf<"thread_activity">): Reduction => {
  const { threadId: id, fromOrvo } = event
  const at = Date.parse(event.lastMessageAt)
  const model = fromOrvo ? { ...before, orvoActivityAt: withTime(before.orvoActivityAt, id, at) } : before
  const isUnread = fromOrvo && hasUnreadActivity(model, id)

  if (isListed(model, id)) {
    const moveUp = ({ lastMessageAt }: RecentEntry) => ({ lastMessageAt: Math.max(lastMessageAt, at) })
    return { model: changeThread(model, id, isUnread ? { unread: true } : {}, moveUp), refetch: false }
  }
  return isBeyondLoadedPages(model, { id, unread: isUnread, lastMessageAt: at })
    ? { model, refetch: false }
    : { model, refetch: true, unlistedThreadId: id }
}

const afterRead = (before: ThreadNavModel, { threadId: id, lastReadAt }: EventOf<"thread_read">): Reduction => {
  const read = { ...before, readUpTo: withTime(before.readUpTo, id, Date.parse(lastReadAt)) }
  const model = changeThread(read, id, { unread: hasUnreadActivity(read, id) })
  const row = recentOf(model, id)
  // Once read, an old thread sinks into a page that isn't loaded, and another has to move up in its place.
  return { model, refetch: row !== undefined && isBeyondLoadedPages(model, row) }
}

const afterStart = (model: ThreadNavModel, event: ThreadStarted): ThreadNavModel => {
  if (!isListed(model, event.threadId)) return insert(model, event, false)
  return recentOf(model, event.threadId)?.hasCreationTitle ? retitle(model, event.threadId, event.title) : model
}

const afterTitle = (model: ThreadNavModel, { threadId, title }: EventOf<"thread_titled">): ThreadNavModel =>
  isListed(model, threadId)
    ? retitle(model, threadId, title)
    : { ...model, systemTitles: new Map(model.systemTitles).set(threadId, title) }

const afterListChange = (model: ThreadNavModel, { created }: EventOf<"thread_list_changed">): ThreadNavModel =>
  created && !isListed(model, created.threadId)
    ? insert(model, { ...created, startedAt: created.createdAt, workspaceId: null }, true)
    : model

export const reduceThreadEvent = (model: ThreadNavModel, event: ThreadLogEvent): Reduction => {
  switch (event.type) {
    case "thread_activity":
      return afterActivity(model, event)
    case "thread_read":
      return afterRead(model, event)
    case "thread_started":
      return { model: afterStart(model, event), refetch: false }
    case "thread_titled":
      return { model: afterTitle(model, event), refetch: false }
    case "thread_list_changed":
      return { model: afterListChange(model, event), refetch: true }
    case "automation_run":
      return { model, refetch: false }
    default:
      return { model, refetch: true }
  }
}
