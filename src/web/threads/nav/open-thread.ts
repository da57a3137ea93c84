import { useAtomSet } from "@effect/atom-react"
import { Schema } from "effect"
import { Atom } from "effect/reactivity"
import { useCallback } from "react"
import type { ThreadWire } from "#web/api/threads/thread.ts"
import { persistedAtom } from "#web/base/storage/persisted-atom.ts"
import { useAppendThreadEvent } from "../events/thread-event-log.ts"

export interface OpenThread {
  readonly threadId: string
  /** The window is visible, so the user sees what arrives. */
  readonly showing: boolean
}

export const openThreadAtom = Atom.make<OpenThread | null>(null)

/** The thread that the desktop's main window shows while it has the focus. The call panel is a window of its own. */
export const threadInFocusAtom = persistedAtom({
  key: "orvo.thread-in-focus",
  schema: Schema.String,
  defaultValue: null,
  perUser: true,
  followsOtherWindows: true,
})

/** The thread that this window has just created. It stays first in the sidebar until the user leaves it. */
export const newThreadIdAtom = Atom.keepAlive(Atom.make<string | null>(null))

/** The same, until its page has opened once: a move to a workspace opens it again, at another address. */
export const unheardThreadIdAtom = Atom.keepAlive(Atom.make<string | null>(null))

export type StartedThread = Pick<ThreadWire, "id" | "title" | "createdAt" | "workspaceId">

export const useRecordThreadStarted = () => {
  const setNewThreadId = useAtomSet(newThreadIdAtom)
  const setUnheardThreadId = useAtomSet(unheardThreadIdAtom)
  const append = useAppendThreadEvent()
  return useCallback(
    ({ id, title, createdAt, workspaceId }: StartedThread): void => {
      setNewThreadId(id)
      setUnheardThreadId(id)
      append({ type: "thread_started", threadId: id, title, startedAt: createdAt, workspaceId })
    },
    [setNewThreadId, setUnheardThreadId, append],
  )
}
