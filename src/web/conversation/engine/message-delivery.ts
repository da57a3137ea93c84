import { Equal } from "effect"
import { currentUserSession, type UserSession } from "#web/base/auth/user-session.ts"
import { LIVENESS_TIMEOUT_MS, readStoredMessages } from "./agent-requests.ts"
import { hasArrived, interruptedMessages, type SentMessage } from "./stored-turn.ts"
import type { StreamLoss } from "./turn-failures.ts"

/**
 * What became of the user's last message:
 * - sending: nothing has been heard since, so it may never have arrived
 * - arrived: its turn has begun
 * - refused: the backend didn't take it, so whatever is replayed belongs to another turn
 * - failed: its turn has ended with an error, and the message may be shown without being stored
 * - lost: the same, but the reply may be stored after all
 */
export type Delivery =
  | { readonly status: "none"; readonly sent: null }
  | {
      readonly status: "sending" | "arrived" | "failed" | "lost"
      /** Null for a turn that has no text, or that began elsewhere. */
      readonly sent: SentMessage | null
    }
  | { readonly status: "refused"; readonly sent: SentMessage | null; readonly refusal: StreamLoss }

export type DeliveryEvent =
  | { readonly type: "SENT"; readonly sent: SentMessage | null }
  /** The first event of a stream, and every later one. */
  | { readonly type: "ANSWERED" }
  | { readonly type: "REFUSED"; readonly refusal: StreamLoss }
  | { readonly type: "TURN_FAILED" }
  | { readonly type: "TURN_LOST" }
  /** Nothing needs to be known of the message any more. */
  | { readonly type: "SETTLED" }

const NO_MESSAGE: Delivery = { status: "none", sent: null }

const nextDelivery = (now: Delivery, event: DeliveryEvent): Delivery => {
  const { sent } = now
  switch (event.type) {
    case "SENT":
      return { status: "sending", sent: event.sent }
    case "ANSWERED":
      return now.status === "sending" ? { status: "arrived", sent } : now
    case "REFUSED":
      return { status: "refused", sent, refusal: event.refusal }
    case "TURN_FAILED":
      return { status: "failed", sent }
    case "TURN_LOST":
      return { status: now.status === "refused" ? "failed" : "lost", sent }
    case "SETTLED":
      return NO_MESSAGE
  }
}

/** The messages whose outcome this page still awaits, though the user has left or stopped them, with their session. */
const awaited = new Map<SentMessage, UserSession>()

const isAwaited = (sent: SentMessage): boolean =>
  [...awaited].some(([other, session]) => session === currentUserSession() && Equal.equals(other, sent))

/**
 * Does work of this name in one window at a time. The next one goes on when the window closes or its session ends. Without
 * https a browser has no locks.
 */
const inOneWindow = (name: string, work: () => Promise<void>): void => {
  const session = currentUserSession()
  const workInSession = async () => (session.hasEnded() ? undefined : Promise.race([work(), session.ended]))
  void (navigator.locks ? navigator.locks.request(name, workInSession) : work())
}

/** Follows the user's last message in a thread, and gives back one that never arrived. */
export const makeMessageDelivery = (threadId: string, giveBack: (content: string) => void) => {
  let delivery: Delivery = NO_MESSAGE
  const interrupted = interruptedMessages(threadId)

  /** The message that may never have arrived, though its turn hasn't failed. */
  const unconfirmed = () => (delivery.status === "sending" || delivery.status === "refused" ? delivery.sent : null)

  const returnUnlessStored = async (sent: SentMessage | null, isTaken = () => false) => {
    if (sent === null) return
    const messages = await readStoredMessages(threadId, LIVENESS_TIMEOUT_MS).catch(() => []) // Better twice than never.
    if (!hasArrived(messages, sent) && !isTaken()) giveBack(sent.content)
  }

  const kept = () => interrupted.read() ?? []
  const isKept = (sent: SentMessage) => kept().some((other) => Equal.equals(other, sent))
  const keptExcept = (sent: SentMessage) => kept().filter((other) => !Equal.equals(other, sent))

  /** Returns the function to call with whether the message was answered. Until then it stays kept: the page may close. */
  const awaitAnswer = (sent: SentMessage): ((isAnswered: boolean) => void) => {
    const wasKept = isKept(sent)
    const { promise: outcome, resolve: settle } = Promise.withResolvers<boolean>()
    awaited.set(sent, currentUserSession())
    inOneWindow(JSON.stringify([threadId, sent]), async () => {
      // Another window may have given it back meanwhile.
      if (!(await outcome)) await returnUnlessStored(sent, () => wasKept && !isKept(sent))
      awaited.delete(sent)
      const others = keptExcept(sent)
      interrupted.write(others.length > 0 ? others : null)
    })
    return settle
  }

  return {
    current: () => delivery,
    dispatch: (event: DeliveryEvent): void => void (delivery = nextDelivery(delivery, event)),
    unconfirmed,
    returnUnlessStored,
    /** A page that closes can't wait for an answer, so the next one asks for it. */
    keepForNextPage: (): void => {
      const sent = unconfirmed()
      if (sent !== null) interrupted.write([...keptExcept(sent), sent])
    },
    /** For a user who leaves the thread or stops the turn. Returns what `awaitAnswer` does. */
    leave: (): ((isAnswered: boolean) => void) => {
      const sent = unconfirmed()
      return sent === null ? () => {} : awaitAnswer(sent)
    },
    returnKept: (): void => {
      for (const sent of kept()) if (!isAwaited(sent)) awaitAnswer(sent)(false)
    },
  }
}
