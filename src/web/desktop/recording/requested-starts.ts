import { Atom } from "effect/reactivity"
import type { ThreadId } from "#contract/common/identifiers.ts"

/** A meeting whose call hasn't begun. The main process starts to transcribe when the user joins it. */
export interface RequestedStart {
  readonly calendarEventId: string | null
  readonly threadId: ThreadId | null
}

export const requestedStartsAtom = Atom.keepAlive(Atom.make<ReadonlyArray<RequestedStart>>([]))

export const isStartRequested = (
  requests: ReadonlyArray<RequestedStart>,
  meeting: { readonly calendarEventId: string | null; readonly threadId: string | null },
): boolean =>
  requests.some(
    ({ calendarEventId, threadId }) =>
      (calendarEventId !== null && calendarEventId === meeting.calendarEventId) ||
      (threadId !== null && threadId === meeting.threadId),
  )
