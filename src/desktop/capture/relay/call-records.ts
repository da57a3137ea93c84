import { Effect } from "effect"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import { type CallRecord, type CallRecordDeps, makeCallRecord } from "./call-record.ts"

const MAX_KEPT_CALLS = 20

/** The records of the running call and of those that are over but not yet delivered. */
export const makeCallRecords = (deps: Omit<CallRecordDeps, "onClose" | "onSessionNotActive">) => {
  const sessionNotActive = makeListenerRegistry<string>()
  const kept = new Set<CallRecord>()

  const ofSession = (sessionId: string): CallRecord | undefined =>
    [...kept].find((record) => record.session()?.sessionId === sessionId)

  return {
    /** Starts the record of a call. If too many wait, the oldest is given up. */
    open: (owner: string | null): CallRecord => {
      const observers = {
        onSessionNotActive: sessionNotActive.emit,
        onClose: (closed: CallRecord) => kept.delete(closed),
      }
      const record = makeCallRecord({ ...deps, ...observers }, owner)
      kept.add(record)
      if (kept.size > MAX_KEPT_CALLS) [...kept][0]!.close()
      return record
    },
    /** Called with a session's id when the backend shows that the session is over. */
    onSessionNotActive: (listener: (sessionId: string) => void): Unsubscribe => sessionNotActive.add(listener),
    /** Must succeed before the session is ended, because an ended session accepts no more lines. */
    sendRest: (sessionId: string) => ofSession(sessionId)?.sendRest ?? Effect.void,
    /** Called when the backend has ended the session. */
    close: (sessionId: string): void => ofSession(sessionId)?.close(),
    /** Whether the app should stay open a moment longer. */
    hasUnsent: (): boolean => [...kept].some((record) => record.hasUnsent()),
    /** Must be called when the signed-in user may have changed. */
    wake: (): void => {
      for (const record of kept) record.wake()
    },
    /** Called at the very end of a quit. */
    closeAll: (): void => {
      for (const record of kept) record.close()
    },
  }
}
export type CallRecords = ReturnType<typeof makeCallRecords>
