import { Effect, Schema } from "effect"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { AuthBeginLoginPayload } from "#contract/session/session-state.ts"
import type { Unsubscribe } from "../../common/listener-registry.ts"
import type { ChannelRegistry } from "../../platform/channel-registry.ts"
import { BootstrapError, type LifecycleHook } from "../lifecycle-hook.ts"
import type { SessionManager } from "../session/session-manager.ts"

export interface FoundationsDependencies {
  readonly channels: ChannelRegistry
  readonly sessionManager: Pick<
    SessionManager,
    "beginLogin" | "clear" | "getSessionStatus" | "heldUserId" | "hydrate" | "stopRefreshing" | "subscribe"
  >
  readonly runPromise: <A>(task: Effect.Effect<A>) => Promise<A>
  readonly openAuthorizeUrl: (url: string) => void
  /** Called at the start if a session was restored, at every sign-in and at every refresh. */
  readonly onAuthTokenSet?: () => void
  readonly onOnboardingCompleted?: () => void
  readonly onSettingsChanged?: () => void
  readonly onSessionEnded?: () => void
}

type Empty = Record<string, never>

/** What the sign-in channels do once their sender has been checked. */
export interface AuthHandlers {
  readonly handleAuthBeginLogin: (payload: unknown) => Promise<Empty>
  readonly handleAuthLogout: () => Promise<Empty>
}

export interface FoundationsHook extends Required<LifecycleHook> {
  readonly authHandlers: AuthHandlers
  /** False after a session that has ended by itself, or from another device. */
  readonly isSignedOutByUser: () => boolean
}

/** Connects the sign-in session and the web app's notices to the rest of the main process. */
export const makeFoundationsHook = (deps: FoundationsDependencies): FoundationsHook => {
  const { channels, sessionManager } = deps
  let unsubscribe: Unsubscribe | undefined
  let isSignedOutByUser = false

  const answerEmpty = (task: Effect.Effect<unknown>): Promise<Empty> => deps.runPromise(Effect.as(task, {}))

  const registerNotice = (
    channel: "onboarding:completed" | "settings:changed",
    logLine: string,
    callback: (() => void) | undefined,
  ) => channels.register(channel, () => answerEmpty(Effect.map(Effect.logInfo(logLine), () => callback?.())))

  const registerNotices = Effect.try({
    try: () => {
      registerNotice(IpcChannel.OnboardingCompleted, "Desktop onboarding completed", deps.onOnboardingCompleted)
      registerNotice(IpcChannel.SettingsChanged, "Desktop settings changed", deps.onSettingsChanged)
    },
    catch: (cause) => new BootstrapError({ message: `Failed to register foundations IPC handlers: ${String(cause)}` }),
  })

  const followSession = Effect.sync(() => {
    sessionManager.hydrate()
    let userId = sessionManager.heldUserId()
    unsubscribe = sessionManager.subscribe((token) => {
      const previousUserId = userId
      userId = sessionManager.heldUserId()
      if (token !== null) isSignedOutByUser = false
      // A login that was still open in another browser tab can replace the user without a sign-out.
      const isReplaced = previousUserId !== null && previousUserId !== userId
      if (token === null || isReplaced) deps.onSessionEnded?.()
      if (token !== null) deps.onAuthTokenSet?.()
    })
    // `hydrate` notifies no subscriber. An expired token still counts as a session: the first request refreshes it.
    if (sessionManager.getSessionStatus() === "authenticated") deps.onAuthTokenSet?.()
  })

  const beginLogin = (payload: unknown) =>
    Schema.decodeUnknownEffect(AuthBeginLoginPayload)(payload).pipe(
      Effect.flatMap((request) => sessionManager.beginLogin(request)),
      Effect.map(({ authorizeUrl }) => deps.openAuthorizeUrl(authorizeUrl)),
      Effect.catchTag("NoAuth0ConfigError", () => Effect.void), // The session manager has logged it.
      Effect.catch((error) => Effect.logWarning("Rejected malformed AuthBeginLogin payload", error)),
    )

  return {
    initialize: Effect.andThen(registerNotices, followSession),
    shutdown: Effect.andThen(
      Effect.sync(() => unsubscribe?.()),
      sessionManager.stopRefreshing,
    ),
    authHandlers: {
      handleAuthBeginLogin: (payload) => answerEmpty(beginLogin(payload)),
      handleAuthLogout: () => answerEmpty(Effect.map(sessionManager.clear(), () => void (isSignedOutByUser = true))),
    },
    isSignedOutByUser: () => isSignedOutByUser,
  }
}
