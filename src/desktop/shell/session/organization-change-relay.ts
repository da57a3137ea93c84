/*
 * Turns the tokens and login completions of the session manager into at most one open event
 * stream, and turns the stream's events back into calls on that manager. The first token opens the
 * stream and starts a read of the current organization, which later changes are compared with. A
 * null token closes the stream and forgets the organization. Each stream has a number, and
 * callbacks whose number is no longer current are ignored, so a late event can't affect a later
 * session.
 */
import { Effect } from "effect"
import type { OrganizationId } from "#contract/common/identifiers.ts"
import type { SessionEvent } from "#contract/session/session-event.ts"
import type { Unsubscribe } from "../../common/listener-registry.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeTaskSlot } from "../../common/task-slot.ts"
import type { ApiClientError } from "../backend/api-client-error.ts"
import type { SessionEventsListeners } from "./session-events-subscriber.ts"
import type { SessionManager } from "./session-manager.ts"

export interface OrganizationChangeRelayDeps {
  readonly sessionManager: Pick<
    SessionManager,
    "clear" | "emitOrganizationChanged" | "getSessionStatus" | "subscribe" | "subscribeLoginComplete"
  >
  readonly getCurrentOrganizationId: () => Effect.Effect<OrganizationId, ApiClientError>
  /** Opens a session-events stream, and returns a function that closes it. */
  readonly openSubscription: (listeners: SessionEventsListeners) => Unsubscribe
  readonly now: () => number
  readonly runFork: RunFork
}

export interface OrganizationChangeRelay {
  readonly start: () => void
  readonly stop: () => void
}

/** Follows the session-events stream while a user is signed in, for sign-outs elsewhere and changes of organization. */
export const makeOrganizationChangeRelay = (deps: OrganizationChangeRelayDeps): OrganizationChangeRelay => {
  const { runFork, sessionManager } = deps
  const organizationRead = makeTaskSlot<void>(runFork)
  const signOutClear = makeTaskSlot<void>(runFork)
  let knownOrganization: OrganizationId | undefined
  let unsubscribers: ReadonlyArray<Unsubscribe> | undefined
  let closeStream: Unsubscribe | undefined
  let subscriptionCounter = 0
  /** The new token has already opened the stream, so the completion of its login has nothing left to do. */
  let isFreshSignIn = false

  const isAuthenticated = () => sessionManager.getSessionStatus() === "authenticated"

  // A read that is still running is older than the value set here, so it is stopped before it can
  // overwrite it.
  const setOrganization = (organization: OrganizationId | undefined): void => {
    organizationRead.interrupt()
    knownOrganization = organization
  }

  const announceChange = (to: OrganizationId, at: string): void =>
    sessionManager.emitOrganizationChanged({
      kind: "organization_changed",
      ...(knownOrganization !== undefined && { fromOrganizationId: knownOrganization }),
      toOrganizationId: to,
      at,
    })

  const readOrganization = (): void =>
    void organizationRead.run(
      Effect.suspend(deps.getCurrentOrganizationId).pipe(
        Effect.map((organization) => {
          // A first read only fills in the value. With "a" known, reading "a" is silent, while
          // reading "b" means that an event was missed and announces a change from "a" to "b".
          const isMissedChange = knownOrganization !== undefined && knownOrganization !== organization
          if (isMissedChange) announceChange(organization, new Date(deps.now()).toISOString())
          knownOrganization = organization
        }),
        Effect.catch(({ message }) =>
          Effect.logWarning("desktop.org_relay.seed_failed").pipe(Effect.annotateLogs({ error: message })),
        ),
      ),
    )

  const learnOrganization = (): void => {
    // Runs for every token, so a read that failed is tried again at the next refresh, while a
    // known organization costs no request.
    if (knownOrganization === undefined) readOrganization()
  }

  const onSignal = (event: SessionEvent, isCurrent: () => boolean): void => {
    if (!isCurrent() || !isAuthenticated()) return
    if (event._tag === "signed_out") {
      // The check is repeated when the effect runs, because the session may have been replaced
      // since the event arrived.
      signOutClear.run(Effect.suspend(() => (isCurrent() ? sessionManager.clear() : Effect.void)))
    } else if (event._tag === "organization_changed") {
      // This must come before `setOrganization`, since the announcement takes the previous
      // organization from `knownOrganization`.
      announceChange(event.organizationId, event.emittedAt)
      setOrganization(event.organizationId)
    }
  }

  const signIn = (): void => {
    if (!closeStream) {
      const id = ++subscriptionCounter
      const isCurrent = () => subscriptionCounter === id
      closeStream = deps.openSubscription({
        onSignal: (event) => onSignal(event, isCurrent),
        onRecovered: () => {
          if (isCurrent() && isAuthenticated()) readOrganization()
        },
      })
    }
    learnOrganization()
  }

  const signOut = (): void => {
    isFreshSignIn = false
    // Makes the callbacks of the old stream stale before it is closed, so nothing that arrives
    // during or after the closing is acted on.
    subscriptionCounter++
    closeStream?.()
    closeStream = undefined
    setOrganization(undefined)
  }

  const onToken = (token: string | null): void => {
    if (token === null) return signOut()
    // With a stream already open, the token is a refresh or belongs to a login that replaces the
    // session; `onLoginComplete` settles the second case.
    isFreshSignIn = !closeStream
    // A sign-out that is still pending was meant for the previous session.
    if (isFreshSignIn) signOutClear.interrupt()
    signIn()
  }

  const onLoginComplete = (): void => {
    if (isFreshSignIn) {
      isFreshSignIn = false
      return
    }
    // The login replaced a session whose stream was still open. Signing out first is needed,
    // because `signIn` keeps an open stream and a known organization, and both belong to the
    // previous login.
    signOutClear.interrupt()
    signOut()
    signIn()
  }

  return {
    start: () => {
      if (unsubscribers) return
      unsubscribers = [sessionManager.subscribe(onToken), sessionManager.subscribeLoginComplete(onLoginComplete)]
      if (isAuthenticated()) signIn()
    },
    stop: () => {
      if (!unsubscribers) return
      for (const unsubscribe of unsubscribers) unsubscribe()
      unsubscribers = undefined
      // Without this, a sign-out received just before the stop could still clear the session.
      signOutClear.interrupt()
      signOut()
    },
  }
}
