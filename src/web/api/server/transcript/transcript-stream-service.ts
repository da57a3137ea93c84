import { Effect } from "effect"
import { TranscriptStreamFailed } from "#contract/shell/desktop-errors.ts"
import type { AuthenticatedUser } from "../../common/authorization.ts"
import { replayThenLive, type TranscriptSegments } from "./replay-then-live.ts"
import type { TranscriptBusProvider, TranscriptSessionAuthorizer } from "./transcript-sources.ts"

export interface TranscriptStreamService<Refusal> {
  /** The transcript so far, then each new segment. The caller must close the returned sequence. */
  readonly streamSession: (
    sessionId: string,
    user: AuthenticatedUser,
  ) => Effect.Effect<TranscriptSegments, Refusal | TranscriptStreamFailed>
}

interface Collaborators<Refusal> {
  readonly authorizer: TranscriptSessionAuthorizer<Refusal>
  readonly bus: TranscriptBusProvider
}

/** A failure to close must not hide the original failure. */
const close = (live: TranscriptSegments) =>
  Effect.tryPromise(async () => live[Symbol.asyncIterator]().return?.()).pipe(Effect.ignore)

export const makeTranscriptStreamService = <Refusal>({
  authorizer,
  bus,
}: Collaborators<Refusal>): TranscriptStreamService<Refusal> => {
  // Subscribes first: a segment that is published while the transcript is read then arrives twice instead of never.
  const join = Effect.fnUntraced(function* (sessionId: string, organizationId: string) {
    const live = yield* bus.subscribe(sessionId, organizationId)
    const replay = yield* bus.replayComplete(sessionId, organizationId).pipe(Effect.onError(() => close(live)))
    return replayThenLive(replay, live)
  })

  return {
    streamSession: Effect.fnUntraced(function* (sessionId, user) {
      const { organizationId } = user
      const { source } = yield* authorizer.authorize(sessionId, user)
      yield* Effect.logInfo("Opening transcript stream").pipe(
        Effect.annotateLogs({ organizationId, sessionId, source }),
      )
      return yield* join(sessionId, organizationId).pipe(
        Effect.tapError((error) =>
          Effect.logError(error).pipe(
            Effect.annotateLogs({ organizationId, sessionId, context: "transcript-stream open" }),
          ),
        ),
        Effect.mapError(() => new TranscriptStreamFailed({ message: "Failed to open transcript stream" })),
      )
    }),
  }
}
