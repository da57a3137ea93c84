import { useAtomSet } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useCallback } from "react"
import type { ThreadWire } from "#web/api/threads/thread.ts"
import { useAppendThreadEvent } from "../events/thread-event-log.ts"

export interface OpenThread {
  readonly threadId: string
  /** The window is visible, so the user sees what arrives. */
  readonly showing: boolean
}

export const openThreadAtom = Atom.make<OpenThread | null>(null)

/** The thread that this window has just created. It stays first in the sidebar until the user leaves it. */
export const newThreadIdAtom = Atom.keepAlive(Atom.make<string | null>(null))

export type StartedThread = Pick<ThreadWire, "id" | "title" | "createdAt" | "workspaceId">

export const useRecordThreadStarted = () => {
  const setNewThreadId = useAtomSet(newThreadIdAtom)
  const append = useAppendThreadEvent()
  return useCallback(
    ({ id, title, createdAt, workspaceId }: StartedThread): void => {
      setNewThreadId(id)
      append({ type: "thread_started", threadId: id, title, startedAt: createdAt, workspaceId })
    },
    [setNewThreadId, append],
  )
}
