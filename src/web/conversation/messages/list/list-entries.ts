import { Equal } from "effect"
import { useState } from "react"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { isPendingMessage } from "./message-rules.ts"

export const MESSAGES_PER_CHUNK = 20

export interface ListEntry {
  /** A stored message keeps the key of its pending copy, so that its text is neither parsed nor faded in again. */
  readonly key: string
  /** The same object for as long as the message is unchanged, also across reloads. */
  readonly message: DisplayMessage
  /** It had never been drawn when it joined the list, and didn't come with an older page. */
  readonly isNew: boolean
  /** Neighbours share a number. An entry keeps its own, because React would mount it anew in another chunk. */
  readonly chunk: number
}

export interface ListHistory {
  readonly messages: ReadonlyArray<DisplayMessage>
  readonly isLoadingOlder: boolean
  readonly entries: ReadonlyArray<ListEntry>
  readonly drawnIds: ReadonlySet<string>
}

export const NO_HISTORY: ListHistory = { messages: [], isLoadingOlder: false, entries: [], drawnIds: new Set() }

const saysTheSame = (one: DisplayMessage, other: DisplayMessage) =>
  one.role === other.role && one.content.trim() === other.content.trim()

type UnplacedEntry = Omit<ListEntry, "chunk"> & { readonly chunk?: number }

/** Gives each new entry a chunk. No chunk is ever split in two, wherever entries are inserted or moved. */
const placeInChunks = (entries: ReadonlyArray<UnplacedEntry>): ReadonlyArray<ListEntry> => {
  let highest = Math.max(0, ...entries.map(({ chunk = 0 }) => chunk))
  const sizes = new Map<number, number>()
  let current: number | undefined
  return entries.map((entry, index) => {
    if (entry.chunk !== undefined && !sizes.has(entry.chunk)) current = entry.chunk
    const isFull = (sizes.get(current ?? 0) ?? 0) >= MESSAGES_PER_CHUNK
    const endsHere = () => entry.chunk === undefined && !entries.slice(index).some(({ chunk }) => chunk === current)
    if (current === undefined || (isFull && endsHere())) current = ++highest
    sizes.set(current, (sizes.get(current) ?? 0) + 1)
    return { ...entry, chunk: current }
  })
}

export const nextHistory = (
  before: ListHistory,
  messages: ReadonlyArray<DisplayMessage>,
  isLoadingOlder: boolean,
): ListHistory => {
  const ids = new Set(messages.map(({ id }) => id))
  const held = new Map(before.entries.map((entry) => [entry.message.id, entry]))
  const settled = before.entries.filter(({ message }) => isPendingMessage(message) && !ids.has(message.id))
  const hasOlderPage = before.isLoadingOlder && !isLoadingOlder
  const olderCount = hasOlderPage ? messages.findIndex(({ id }) => before.drawnIds.has(id)) : 0

  const entries = messages.map((message, index): UnplacedEntry => {
    const entry = held.get(message.id)
    if (entry) return Equal.equals(entry.message, message) ? entry : { ...entry, message }
    const twin = isPendingMessage(message) ? -1 : settled.findIndex((pending) => saysTheSame(pending.message, message))
    if (twin >= 0) return { ...settled.splice(twin, 1)[0]!, message, isNew: false }
    return { key: message.id, message, isNew: index >= olderCount && !before.drawnIds.has(message.id) }
  })
  return { messages, isLoadingOlder, entries: placeInChunks(entries), drawnIds: new Set([...before.drawnIds, ...ids]) }
}

/** The messages, with what the list remembers of each. */
export const useListEntries = (
  messages: ReadonlyArray<DisplayMessage>,
  isLoadingOlder: boolean,
): ReadonlyArray<ListEntry> => {
  const [history, setHistory] = useState(NO_HISTORY)
  if (history.messages === messages && history.isLoadingOlder === isLoadingOlder) return history.entries
  const next = nextHistory(history, messages, isLoadingOlder)
  setHistory(next)
  return next.entries
}
