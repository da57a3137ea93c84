import { Effect } from "effect"
import { MICROSOFT_INTEGRATION_SCOPES } from "#web/api/calendar/calendar-integration.ts"
import { classifyMicrosoftConsentError } from "#web/api/calendar/microsoft-denial.ts"
import {
  MicrosoftApprovalAttemptNotFound,
  MicrosoftConnectAttemptNotFound,
  MicrosoftConnectInProgress,
  MicrosoftConnectionNotOffered,
  MicrosoftNotConnected,
} from "#web/api/calendar/microsoft-oauth-errors.ts"
import { MicrosoftOAuthGroup } from "#web/api/calendar/microsoft-oauth-group.ts"
import type { ConnectAttemptFailure } from "#web/api/calendar/microsoft-oauth.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { serve } from "../serving.ts"
import { isoTime } from "../time.ts"
import type { World } from "../world.ts"
import { calendarRoundTrip } from "./calendar-round-trip.ts"
import type { Attempt } from "./outlook-attempt-store.ts"
import { callerFreeFor, connectCalendar, disconnectCaller } from "./own-calendar.ts"

const OUTLOOK = "microsoft-outlook"
const SCOPES = MICROSOFT_INTEGRATION_SCOPES["microsoft-calendar"]
const DEFAULT_RETURN_PATH = "/settings?tab=connectors"
const EXCHANGE_TAKES_MS = 300
const WATCH_SETUP_TAKES_MS = 300

const NO_SUCH_ATTEMPT = { message: "There is no such connect attempt." }

/** Goes on after the request was answered: the page observes the attempt until it has settled. */
const exchangeCode = (world: World, attempt: Attempt, code: string): void => {
  const { after, calendar, now } = world
  const { outlookAttempts: attempts, providers } = calendar
  const fail = (failure: ConnectAttemptFailure) =>
    attempts.change(attempt, { phase: "failed", failure, settlesBy: null })

  attempts.change(attempt, {
    phase: "exchanging",
    settlesBy: isoTime(now() + EXCHANGE_TAKES_MS + WATCH_SETUP_TAKES_MS),
  })
  after(EXCHANGE_TAKES_MS, () => {
    if (attempt.progress.phase !== "exchanging") return
    if (code !== attempt.code) {
      return fail({ reason: "exchange_rejected", message: "Microsoft refused the sign-in. Please try again." })
    }
    if (providers.get(attempt.userId) === "google-calendar") {
      return fail({
        reason: "already_connected",
        message: "Google Calendar is already connected. Disconnect it first.",
      })
    }
    connectCalendar(world, attempt.userId, OUTLOOK)
    attempts.confirmApproval(attempt.userId)
    attempts.change(attempt, { phase: "connected" })
    after(WATCH_SETUP_TAKES_MS, () => attempts.change(attempt, { watch: "active", settlesBy: null }))
  })
}

export const outlookHandlers = serve(MicrosoftOAuthGroup, (backend) => {
  const { world } = backend
  const { outlookAttempts: attempts, providers } = world.calendar

  const ownAttempt = Effect.fnUntraced(function* <E>(state: string, missing: E) {
    const attempt = attempts.byState(state)
    return attempt?.userId === (yield* CurrentUser).id ? attempt : yield* Effect.fail(missing)
  })
  /** The callback page may repeat its request, so only a pending attempt is changed; any other is returned as it is. */
  const receiveReturn = (state: string, receive: (attempt: Attempt) => void) =>
    Effect.map(ownAttempt(state, new MicrosoftConnectAttemptNotFound(NO_SUCH_ATTEMPT)), (attempt) => {
      if (attempts.phaseOf(attempt) === "pending") receive(attempt)
      return attempts.toWire(attempt)
    })

  return {
    getMicrosoftOAuthStatus: () =>
      Effect.map(world.people.caller, ({ email, id }) => {
        const connected = providers.get(id) === OUTLOOK
        const attempt = attempts.latestOf(id)
        return {
          connected,
          grantedScopes: connected ? SCOPES : [],
          needsReauth: false,
          accountEmail: connected ? email : null,
          approval: attempts.approvalOf(id),
          attempt: attempt ? attempts.toWire(attempt) : null,
        }
      }),

    initiateMicrosoftOAuth: Effect.fnUntraced(function* ({ payload: { origin, returnPath = DEFAULT_RETURN_PATH } }) {
      const { id: userId, providerUserId } = yield* callerFreeFor(world, OUTLOOK)
      if (providerUserId.startsWith("google-oauth2|")) {
        const message = "Outlook Calendar isn't available when you sign in with Google."
        return yield* new MicrosoftConnectionNotOffered({ message })
      }
      if (attempts.latestOf(userId)?.progress.phase === "exchanging") {
        return yield* new MicrosoftConnectInProgress({ message: "Outlook Calendar is being connected already." })
      }
      const { authUrlFor, redirectUri } = calendarRoundTrip(backend, origin, "microsoft")
      const attempt = attempts.begin({ userId, returnPath, redirectUri }, origin)
      return { authUrl: authUrlFor(attempt.state), attempt: attempts.toWire(attempt) }
    }),

    completeMicrosoftOAuth: ({ payload: { code, state } }) =>
      receiveReturn(state, (attempt) => exchangeCode(world, attempt, code)),

    recordMicrosoftOAuthDenial: ({ payload: { error, errorDescription = null, state } }) =>
      receiveReturn(state, (attempt) => {
        const kind = classifyMicrosoftConsentError(error, errorDescription)
        attempts.change(attempt, { phase: "denied", denial: { kind, approvalRequested: false } })
      }),

    observeMicrosoftConnectAttempt: ({ payload }) =>
      Effect.map(ownAttempt(payload.state, new MicrosoftConnectAttemptNotFound(NO_SUCH_ATTEMPT)), attempts.toWire),

    markMicrosoftApprovalRequested: Effect.fnUntraced(function* ({ payload }) {
      const missing = new MicrosoftApprovalAttemptNotFound(NO_SUCH_ATTEMPT)
      const attempt = yield* ownAttempt(payload.state, missing)
      const { denial } = attempt.progress
      if (!denial || attempt.expires <= world.now()) return yield* missing
      attempts.change(attempt, { denial: { ...denial, approvalRequested: true } })
      attempts.requestApproval(attempt.userId)
      return {}
    }),

    disconnectMicrosoftOAuth: Effect.fnUntraced(function* () {
      // Cancels an attempt in progress, which would otherwise connect the calendar again.
      const attempt = attempts.latestOf((yield* CurrentUser).id)
      if (attempt && ["pending", "exchanging"].includes(attempts.phaseOf(attempt))) {
        attempts.change(attempt, { phase: "cancelled", settlesBy: null })
      }
      return yield* disconnectCaller(
        world,
        OUTLOOK,
        new MicrosoftNotConnected({ message: "Outlook Calendar isn't connected." }),
      )
    }),
  }
})
