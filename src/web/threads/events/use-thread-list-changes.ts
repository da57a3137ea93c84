import type { ThreadLogEvent } from "./thread-event-log.ts"
import { useNewThreadEvents } from "./use-new-thread-events.ts"

/** The stream's first opening is no change, and another read would only delay the list's first. */
const changesList = (event: ThreadLogEvent): boolean =>
  event.type === "thread_titled" || (event.type === "thread_list_changed" && !event.isFirstOpen)

/** For a list of threads: some have come, gone, moved or got another title, here or in another window. */
export const useThreadListChanges = (onChange: () => void): void =>
  useNewThreadEvents((events) => {
    if (events.some(changesList)) onChange()
  })
