import { useNewThreadEvents } from "./use-new-thread-events.ts"

/** For a list of threads: some have come, gone, moved or got another title, here or in another window. */
export const useThreadListChanges = (onChange: () => void): void =>
  useNewThreadEvents((events) => {
    if (events.some(({ type }) => type === "thread_list_changed" || type === "thread_titled")) onChange()
  })
