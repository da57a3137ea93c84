import { RegistryContext } from "@effect/atom-react"
import { Effect, Equal, Schema } from "effect"
import { use, useEffect } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { isOutcomeUnknown, timeLimit } from "#web/api/client/failures.ts"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import type { ThreadWire } from "#web/api/threads/thread.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import { runInSession } from "#web/base/auth/user-session.ts"
import { draftStorage } from "#web/base/storage/draft-storage.ts"
import { StoredNumber, storedValue } from "#web/base/storage/persisted-atom.ts"
import { messageContent } from "../composer/composer-rules.ts"
import { forgetKeptDraft, readKeptDraft } from "../composer/kept-draft.ts"

/** After this time the message can be sent again. */
const START_LIMIT_MS = 60_000

/** How far this computer's clock may be from the backend's. */
const CLOCK_TOLERANCE_MS = 600_000

const UnansweredStart = Schema.Struct({
  /** Of the composer. */
  place: Schema.String,
  content: Schema.String,
  /** The ids of its files' content. */
  files: Schema.Array(Schema.String),
  workspaceId: Schema.NullOr(Schema.String),
  /** Its thread was created between these times. */
  after: Schema.Finite,
  before: Schema.Finite,
})
type UnansweredStart = typeof UnansweredStart.Type
type Start = Omit<UnansweredStart, "after" | "before">

const unanswered = () =>
  storedValue({
    ...draftStorage(),
    key: "thread-start:unanswered",
    schema: Schema.fromJsonString(Schema.Array(UnansweredStart)),
  })

export const contentIdsOf = (files: ReadonlyArray<MessageAttachmentInput> | null | undefined) =>
  (files ?? []).map(({ contentRecordId }) => contentRecordId)

/** When the latest thread was created that was started here. An earlier one with the same message isn't the lost one. */
const lastStartAt = () => storedValue({ ...draftStorage(), key: "thread-start:last", schema: StoredNumber })

const unansweredAt = (place: string) => (unanswered().read() ?? []).filter((start) => start.place === place)

const isSame =
  ({ content, files, place, workspaceId }: Start) =>
  (other: Start): boolean =>
    other.place === place &&
    other.content === content &&
    other.workspaceId === workspaceId &&
    Equal.equals(other.files, files)

/** Call it once the composer no longer holds the message, which would otherwise be there again after a reload. */
export const forgetStart = (start: Start): void => {
  const isForgotten = isSame(start)
  const others = (unanswered().read() ?? []).filter((other) => !isForgotten(other))
  unanswered().write(others.length > 0 ? others : null)
}

/** Null if the start hasn't arrived. */
const findThread = ({ after, before, content, workspaceId }: UnansweredStart): Promise<ThreadWire | null> =>
  runInSession(
    Effect.gen(function* () {
      const urlParams = workspaceId === null ? {} : { workspaceId }
      const { items } = yield* ApiClient.call(ThreadsGroup, "listThreads", { urlParams })
      const isInTime = ({ createdAt }: ThreadWire) => Date.parse(createdAt) > after && Date.parse(createdAt) < before
      for (const thread of items.filter(isInTime)) {
        const options = { path: { id: thread.id }, urlParams: { limit: "1" } }
        const { items } = yield* ApiClient.call(ThreadsGroup, "listMessages", options)
        if (items[0]?.content === content) return thread
      }
      return null
    }),
  )

/**
 * Creates a thread, unless an earlier attempt with the same message has done so without an answer. The backend can't tell
 * a repeated start from a new one.
 */
export const startThreadOnce = async (start: Start, create: () => Promise<ThreadWire>): Promise<ThreadWire> => {
  const earlier = unansweredAt(start.place).find(isSame(start))
  // A message is rather sent twice than never.
  const started = earlier && (await findThread(earlier).catch(() => null))
  if (!started && start.content !== "") {
    const now = Date.now()
    const after = earlier?.after ?? Math.max(lastStartAt().read() ?? 0, now - CLOCK_TOLERANCE_MS)
    const before = now + START_LIMIT_MS + CLOCK_TOLERANCE_MS
    forgetStart(start)
    unanswered().write([...(unanswered().read() ?? []), { ...start, after, before }])
  }
  try {
    const thread = started ?? (await Effect.runPromise(timeLimit(START_LIMIT_MS)(Effect.promise(create))))
    lastStartAt().write(Date.parse(thread.createdAt))
    return thread
  } catch (error) {
    if (!isOutcomeUnknown(error)) forgetStart(start)
    throw error
  }
}

/** A message that was on its way when the page was reloaded is still in the composer, and goes if it has arrived. */
export const useArrivedStarts = (place: string): void => {
  const registry = use(RegistryContext)
  useEffect(() => {
    const check = async (start: UnansweredStart) => {
      const thread = await findThread(start)
      if (!thread && Date.now() < start.before) return
      forgetStart(start)
      const { files, skill, text } = readKeptDraft(registry, place)
      // A file without an id isn't uploaded yet, so it was added since.
      const fileIds = files.map(({ contentRecordId }) => contentRecordId ?? "")
      const draft = { ...start, content: messageContent(text, skill), files: fileIds }
      if (thread && isSame(draft)(start)) forgetKeptDraft(registry, place)
    }
    // What couldn't be found out is asked again when the page opens next, or the message is sent.
    for (const start of unansweredAt(place)) void check(start).catch(() => {})
  }, [registry, place])
}
