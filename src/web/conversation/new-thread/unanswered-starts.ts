import { Effect, Schema } from "effect"
import { useEffect } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { isConnectionTrouble, TimeoutException } from "#web/api/client/failures.ts"
import type { ThreadWire } from "#web/api/threads/thread.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { draftStorage } from "#web/base/storage/draft-storage.ts"
import { StoredNumber, storedValue } from "#web/base/storage/persisted-atom.ts"
import { messageContent } from "../composer/composer-rules.ts"
import { forgetKeptDraft, readKeptDraft } from "../composer/kept-draft.ts"

/** After this time the message can be sent again. */
export const START_LIMIT_MS = 60_000

/** How far this computer's clock may be ahead of the backend's. */
const CLOCK_TOLERANCE_MS = 600_000

const UnansweredStart = Schema.Struct({
  /** Of the composer. */
  place: Schema.String,
  content: Schema.String,
  workspaceId: Schema.NullOr(Schema.String),
  /** Its thread was created later than this. */
  after: Schema.Finite,
})
type UnansweredStart = typeof UnansweredStart.Type

const unanswered = () =>
  storedValue({
    ...draftStorage(),
    key: "thread-start:unanswered",
    schema: Schema.fromJsonString(Schema.Array(UnansweredStart)),
  })

/** When the latest thread was created that was started here. An earlier one with the same message isn't the lost one. */
const lastStartAt = () => storedValue({ ...draftStorage(), key: "thread-start:last", schema: StoredNumber })

const unansweredAt = (place: string) => (unanswered().read() ?? []).filter((start) => start.place === place)

const forget = ({ content, place }: Pick<UnansweredStart, "content" | "place">): void => {
  const others = (unanswered().read() ?? []).filter((start) => start.content !== content || start.place !== place)
  unanswered().write(others.length > 0 ? others : null)
}

/** Null if the start never arrived, and also if that can't be found out: a message is rather sent twice than never. */
const findThread = ({ after, content, workspaceId }: UnansweredStart): Promise<ThreadWire | null> =>
  runInSession(
    Effect.gen(function* () {
      const urlParams = workspaceId === null ? {} : { workspaceId }
      const { items } = yield* ApiClient.call(ThreadsGroup, "listThreads", { urlParams })
      for (const thread of items.filter(({ createdAt }) => Date.parse(createdAt) > after)) {
        const options = { path: { id: thread.id }, urlParams: { limit: "1" } }
        const { items } = yield* ApiClient.call(ThreadsGroup, "listMessages", options)
        if (items[0]?.content === content) return thread
      }
      return null
    }),
  ).catch(() => null)

const withinLimit = <A>(answer: Promise<A>): Promise<A> => {
  const { promise, reject } = Promise.withResolvers<never>()
  const timer = setTimeout(
    reject,
    START_LIMIT_MS,
    new TimeoutException({ message: "Creating the thread took too long" }),
  )
  return Promise.race([answer, promise]).finally(() => clearTimeout(timer))
}

/**
 * Creates a thread, unless an earlier attempt with the same message has done so without an answer. The backend can't tell
 * a repeated start from a new one.
 */
export const startThreadOnce = async (
  start: Omit<UnansweredStart, "after">,
  create: () => Promise<ThreadWire>,
): Promise<ThreadWire> => {
  const earlier = unansweredAt(start.place).find(({ content }) => content === start.content)
  const started = earlier && (await findThread(earlier))
  if (started) {
    forget(start)
    return started
  }
  if (!earlier && start.content !== "") {
    const after = Math.max(lastStartAt().read() ?? 0, Date.now() - CLOCK_TOLERANCE_MS)
    unanswered().write([...(unanswered().read() ?? []), { ...start, after }])
  }
  try {
    const thread = await withinLimit(create())
    lastStartAt().write(Date.parse(thread.createdAt))
    forget(start)
    return thread
  } catch (error) {
    if (!isConnectionTrouble(error) && !(error instanceof TimeoutException)) forget(start)
    throw error
  }
}

/** A message that was on its way when the page was reloaded is still in the composer, and goes if it has arrived. */
export const useArrivedStarts = (place: string): void =>
  useEffect(() => {
    for (const start of unansweredAt(place)) {
      void findThread(start).then((thread) => {
        if (!thread) return
        forget(start)
        const { skill, text } = readKeptDraft(place)
        if (messageContent(text, skill) === start.content) forgetKeptDraft(place)
      })
    }
  }, [place])
