import { Effect } from "effect"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DictationGroup } from "#web/api/dictation/dictation-group.ts"
import { dictationSocketUrl } from "#web/api/dictation/dictation-socket-url.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { unavailable } from "./dictation-failed.ts"

export const DICTATION_TICKET_TIMEOUT = "10 seconds"
export const DICTATION_TICKET_REUSE_MS = 20_000
export const DICTATION_TICKET_RETRY_PAUSE_MS = 5000

export interface DictationCredential {
  /** Holds the ticket: never log it. */
  readonly websocketUrl: string
  readonly receivedAt: number
}

/** Its promises reject with `DictationFailed`. */
export interface DictationTicketCache {
  /** Asks for a ticket ahead of its use. */
  readonly warm: () => void
  /** A ticket opens one socket, so it leaves the cache. */
  readonly take: () => Promise<DictationCredential>
  readonly refreshIfStale: (credential: DictationCredential) => Promise<DictationCredential>
}

const requestSocketUrl = (): Promise<string> =>
  ApiClient.call(DictationGroup, "startDictationSession").pipe(
    Effect.mapError((error) => unavailable(errorTagOf(error) ?? "request failed")),
    Effect.timeoutOrElse({
      duration: DICTATION_TICKET_TIMEOUT,
      orElse: () => Effect.fail(unavailable("credential request timed out")),
    }),
    Effect.flatMap(({ ticket }) => {
      const url = dictationSocketUrl(ticket)
      return url ? Effect.succeed(url) : Effect.fail(unavailable("invalid API base URL"))
    }),
    runInSession,
  )

export const makeDictationTicketCache = (request = requestSocketUrl, now = () => Date.now()): DictationTicketCache => {
  const begin = () => {
    const credential = request().then((websocketUrl) => ({ websocketUrl, receivedAt: now() }))
    const begun = { credential, startedAt: now(), hasFailed: false }
    // Whoever takes the credential hears of the failure itself.
    credential.catch(() => (begun.hasFailed = true))
    return begun
  }
  let entry: ReturnType<typeof begin> | null = null
  const isYoungerThan = (ms: number) => entry !== null && now() - entry.startedAt < ms

  const take = () => {
    const taken = entry && !entry.hasFailed && isYoungerThan(DICTATION_TICKET_REUSE_MS) ? entry : begin()
    entry = null
    return taken.credential
  }

  return {
    take,
    warm: () => {
      if (!isYoungerThan(entry?.hasFailed ? DICTATION_TICKET_RETRY_PAUSE_MS : DICTATION_TICKET_REUSE_MS))
        entry = begin()
    },
    refreshIfStale: async (credential) =>
      now() - credential.receivedAt < DICTATION_TICKET_REUSE_MS ? credential : take(),
  }
}
