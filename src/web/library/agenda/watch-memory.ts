import { makeListenerSet } from "#web/base/listener-set.ts"

export const AGENDA_WATCH_TTL_MS = 360 * 60_000
export const AGENDA_WATCH_MAX = 128

const WATCHED_NOW = Infinity

/** The threads whose call was live a short while ago: their agenda may still change at any moment. */
export const makeWatchMemory = () => {
  const changes = makeListenerSet()
  /** Oldest first. */
  const expiries = new Map<string, number>()
  let timer: ReturnType<typeof setTimeout> | undefined

  const stop = (): void => clearTimeout(timer)

  const forgetExpired = (): void => {
    stop()
    for (const [threadId, expiry] of expiries) if (expiry <= Date.now()) expiries.delete(threadId)
    const next = Math.min(...expiries.values())
    if (next !== WATCHED_NOW) timer = setTimeout(forgetExpired, next - Date.now())
    changes.emit()
  }

  return {
    subscribe: changes.add,
    stop,
    has: (threadId: string | null): boolean => threadId !== null && expiries.has(threadId),

    follow: (threadId: string | null, watched: boolean, isFinal: boolean): void => {
      for (const [id, expiry] of expiries) {
        const isStillWatched = watched && id === threadId
        if (expiry === WATCHED_NOW && !isStillWatched) expiries.set(id, Date.now() + AGENDA_WATCH_TTL_MS)
      }
      if (threadId !== null && isFinal) expiries.delete(threadId)
      else if (threadId !== null && watched && expiries.get(threadId) !== WATCHED_NOW) {
        expiries.delete(threadId)
        expiries.set(threadId, WATCHED_NOW)
      }
      if (expiries.size > AGENDA_WATCH_MAX) expiries.delete(expiries.keys().next().value!)
      forgetExpired()
    },
  }
}
