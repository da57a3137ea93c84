import { Context, Effect, Exit, Option, Schema } from "effect"
import { getAuthAdapter } from "./get-auth-adapter.ts"

/** The time during which the page belongs to one user. A request belongs to the session in which it began. */
export interface UserSession {
  readonly hasEnded: () => boolean
  readonly end: () => void
  /** Resolves when the session ends. */
  readonly ended: Promise<void>
  /** Ends the session if the token names another user than the session's earlier tokens did. */
  readonly checkToken: (token: string) => void
  /** Reads the user again, which ends the session if the backend no longer accepts their tokens. */
  readonly recheck: () => void
}

const decodeClaims = Schema.decodeOption(
  Schema.StringFromBase64Url.pipe(Schema.decodeTo(Schema.fromJsonString(Schema.Struct({ sub: Schema.String })))),
)

/** Absent for a token that is no JWT, such as that of the test sign-in. */
const subjectOf = (token: string): string | undefined =>
  Option.getOrUndefined(decodeClaims(token.split(".")[1] ?? ""))?.sub

/** Calls `onEnd` at most once. */
export const makeUserSession = (onEnd: () => void, recheck: () => void = () => {}): UserSession => {
  let hasEnded = false
  let subject: string | undefined
  const { promise: ended, resolve } = Promise.withResolvers<void>()
  const end = () => {
    if (hasEnded) return
    hasEnded = true
    resolve()
    onEnd()
  }
  return {
    hasEnded: () => hasEnded,
    end,
    ended,
    checkToken: (token) => {
      const named = subjectOf(token)
      subject ??= named
      if (named !== subject) end()
    },
    recheck,
  }
}

/** The default where no session is started, as in a component test. */
const ENDLESS: UserSession = {
  hasEnded: () => false,
  end: () => {},
  ended: new Promise(() => {}),
  checkToken: () => {},
  recheck: () => {},
}

let current = ENDLESS

export const currentUserSession = (): UserSession => current

export const setCurrentUserSession = (session: UserSession | undefined): void => {
  current = session ?? ENDLESS
}

const BoundSession = Context.Reference<UserSession | undefined>("orvo/BoundSession", { defaultValue: () => undefined })

/**
 * The only way to a bearer token. It interrupts a caller whose session has ended, so no retry follows either. Given the
 * token that the backend has refused, it gets another one if that is possible.
 */
export const getSessionToken = (refused?: string): Effect.Effect<string> =>
  Effect.gen(function* () {
    const session = (yield* BoundSession) ?? current
    if (session.hasEnded()) return yield* Effect.interrupt
    const token = yield* getAuthAdapter().getAccessToken(refused)
    session.checkToken(token)
    return session.hasEnded() ? yield* Effect.interrupt : token
  })

export const sessionAccessToken = getSessionToken()

/**
 * `Effect.runPromise` for the signed-in user's work. Once the session has ended the work gets no token and the promise
 * never settles, as if the page had closed: what waited for it (a queued write, a navigation) never runs.
 */
export const runInSession = async <A, E>(work: Effect.Effect<A, E>): Promise<A> => {
  const session = current
  const exit = await Effect.runPromiseExit(Effect.provideService(work, BoundSession, session))
  if (session.hasEnded()) return new Promise(() => {})
  return Exit.isSuccess(exit) ? exit.value : Effect.runPromise(exit)
}
