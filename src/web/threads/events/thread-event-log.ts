import { useAtomSet } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useCallback } from "react"
import type { UserThreadEvent } from "#web/api/threads/thread-events.ts"

const KEPT_ENTRIES = 200

/** This window has created a thread. */
export interface ThreadStarted {
  readonly type: "thread_started"
  readonly threadId: string
  readonly title: string
  readonly startedAt: string
  readonly workspaceId: string | null
}

/** `isFirstOpen` marks the list change that only says that the stream has opened. */
export type ThreadLogEvent = (UserThreadEvent & { readonly isFirstOpen?: boolean }) | ThreadStarted

export interface ThreadEventLog {
  readonly lastSeq: number
  readonly entries: ReadonlyArray<{ readonly seq: number; readonly event: ThreadLogEvent }>
}

/** Whatever any part of the window has learned about a thread, numbered so that each reader knows what it has seen. */
export const threadEventLog = Atom.make<ThreadEventLog>({ lastSeq: 0, entries: [] })

export const withEvent = ({ lastSeq, entries }: ThreadEventLog, event: ThreadLogEvent): ThreadEventLog => ({
  lastSeq: lastSeq + 1,
  entries: [...entries, { seq: lastSeq + 1, event }].slice(-KEPT_ENTRIES),
})

export const useAppendThreadEvent = (): ((event: ThreadLogEvent) => void) => {
  const setLog = useAtomSet(threadEventLog)
  return useCallback((event) => setLog((log) => withEvent(log, event)), [setLog])
}
