import { Effect, Fiber, Option, Result, Schema } from "effect"
import {
  type ForceUpgradePayload,
  toForceUpgradeDetails,
  UPGRADE_REQUIRED_STATUS,
  UpgradeRequiredBody,
} from "#contract/backend/force-upgrade.ts"
import { parseErrorShape } from "#contract/common/parse-error-shape.ts"
import { clipped } from "#contract/common/text.ts"
import { tokenSubject } from "../session/token-subject.ts"
import { ApiClientError } from "./api-client-error.ts"
import { type ApiAnswer, type ApiRequest, type ApiTransportDeps, makeApiTransport } from "./api-transport.ts"
import { RecordOwner } from "./record-owner.ts"
import { makeWedgeTracker, type WedgeTrackerDeps } from "./wedge-tracker.ts"

const MAX_ERROR_BODY_CHARS = 500

export interface ApiRequestDeps extends ApiTransportDeps, WedgeTrackerDeps {
  /** The session's user, even if their access token has expired. */
  readonly currentUserId: () => string | null
  readonly getToken: () => string | null
  /** Returns a valid token, and not the one that the backend has refused, if there may be a better one. */
  readonly refreshToken: (refused?: string) => Effect.Effect<string | null>
  readonly onForceUpgrade: (details: ForceUpgradePayload) => void
}

const decodeUpgradeBody = Schema.decodeResult(Schema.fromJsonString(UpgradeRequiredBody))
const decodeTagged = Schema.decodeOption(Schema.fromJsonString(Schema.Struct({ _tag: Schema.String })))

const readUpgradeDetails = Effect.fnUntraced(function* (appVersion: string, { text }: ApiAnswer) {
  const body = Result.flatMap(text, (json) => Result.mapError(decodeUpgradeBody(json), parseErrorShape))
  if (Result.isSuccess(body)) return toForceUpgradeDetails(appVersion, body.success)
  yield* Effect.logWarning("Could not parse 426 upgrade body; raising force-upgrade with defaults").pipe(
    Effect.annotateLogs({ event: "desktop-force-upgrade-parse-failed", error: body.failure }),
  )
  return toForceUpgradeDetails(appVersion, {})
})

const readErrorBody = Effect.fnUntraced(function* ({ text }: ApiAnswer) {
  if (Result.isFailure(text)) {
    yield* Effect.logWarning("Could not read non-2xx response body; using empty excerpt/tag").pipe(
      Effect.annotateLogs({ event: "desktop-error-body-read-failed", error: text.failure }),
    )
    return { excerpt: "", errorTag: null }
  }
  return {
    excerpt: clipped(text.success, MAX_ERROR_BODY_CHARS).replace(/[\r\n]+/g, " "),
    errorTag: Option.getOrNull(Option.map(decodeTagged(text.success), ({ _tag }) => _tag)),
  }
})

/**
 * The common part of all backend requests: the token and its renewal, the wedge tracker, and decoding the response. A
 * request belongs to the user who is signed in when it is created. It is never sent with another user's token, however
 * often it is repeated.
 */
export const makeApiRequest = (deps: ApiRequestDeps) => {
  const transport = makeApiTransport(deps)
  const { sendTracked } = makeWedgeTracker(deps, transport.inFlight)

  const sendAuthorized = Effect.fnUntraced(function* (request: ApiRequest, creator: string | null) {
    // What the app reports before it has restored the session belongs to whoever is signed in when it is sent.
    const owner = (yield* RecordOwner) ?? creator ?? deps.currentUserId()
    const usable = (token: string | null): token is string => token !== null && tokenSubject(token) === owner
    const sendWith = (token: string) => {
      const sending = sendTracked(request, transport.send(request, token))
      return request.abortWhenInterrupted
        ? sending
        : Effect.flatMap(Effect.forkDetach(sending, { startImmediately: true }), Fiber.join)
    }

    const held = deps.getToken()
    const token = held ?? (yield* deps.refreshToken())
    if (!usable(token)) {
      return yield* new ApiClientError({ message: `No auth token available for ${request.method} ${request.path}` })
    }
    const answer = yield* sendWith(token)
    if (answer.status !== 401 || held === null) return answer
    const fresh = yield* deps.refreshToken(held)
    return fresh !== held && usable(fresh) ? yield* sendWith(fresh) : answer
  })

  const perform = Effect.fnUntraced(function* <A>(
    schema: Schema.Codec<A, unknown>,
    request: ApiRequest,
    creator: string | null,
  ): Effect.fn.Return<A, ApiClientError> {
    const answer = yield* sendAuthorized(request, creator)
    const { status, text } = answer
    const failure = (what: string, errorTag: string | null = null) =>
      new ApiClientError({ message: `${request.method} ${request.path} ${what}`, status, errorTag })

    if (status === UPGRADE_REQUIRED_STATUS) {
      deps.onForceUpgrade(yield* readUpgradeDetails(deps.appVersion, answer))
      return yield* failure("rejected: client version below minimum (426 Upgrade Required)")
    }
    if (status < 200 || status > 299) {
      const { errorTag, excerpt } = yield* readErrorBody(answer)
      return yield* failure(`returned HTTP ${status}${excerpt && `: ${excerpt}`}`, errorTag)
    }
    if (Result.isFailure(text)) return yield* failure(`could not be read: ${text.failure}`)
    return yield* Schema.decodeEffect(Schema.fromJsonString(schema))(text.success, { errors: "all" }).pipe(
      Effect.mapError((error) => failure(`response failed validation: ${parseErrorShape(error)}`)),
    )
  })

  return <A>(schema: Schema.Codec<A, unknown>, request: ApiRequest): Effect.Effect<A, ApiClientError> =>
    perform(schema, request, deps.currentUserId())
}
