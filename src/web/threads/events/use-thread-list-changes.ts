import { useState } from "react"
import type { ThreadLogEvent } from "./thread-event-log.ts"
import { useNewThreadEvents } from "./use-new-thread-events.ts"

/** The stream's first opening is no change, and another read would only delay the list's first. */
const changesList = (event: ThreadLogEvent): boolean =>
  event.type === "thread_titled" || (event.type === "thread_list_changed" && !event.isFirstOpen)

/**
 * For a list of threads: some have come, gone, moved or got another title, here or in another window. A list that loads a
 * page at a time also names the threads that it has `listed`: another one that becomes active moves to the first page, and
 * would be missing on the later ones.
 */
export const useThreadListChanges = (onChange: () => void, listed?: ReadonlyArray<{ readonly id: string }>): void => {
  /** Those that are still unlisted after a change belong to other lists, and are no news until they have been listed. */
  const [reported] = useState(() => new Set<string>())
  useNewThreadEvents((events) => {
    for (const { id } of listed ?? []) reported.delete(id)
    const active = events.filter((event) => event.type === "thread_activity").map(({ threadId }) => threadId)
    const unlisted = active.filter((id) => listed?.every((thread) => thread.id !== id) && !reported.has(id))
    for (const id of unlisted) reported.add(id)
    if (unlisted.length > 0 || events.some(changesList)) onChange()
  })
}
