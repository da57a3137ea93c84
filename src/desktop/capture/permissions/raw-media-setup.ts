import { Duration, Effect, Schema } from "effect"
import type { Platform } from "#contract/capture/permissions.ts"
import {
  type RawMediaPlatform,
  type RawMediaSetupRefusal,
  type RawMediaSetupResponse,
  RawMediaStatus,
  type RawMediaStatusChangedPayload,
  type RawMediaStatuses,
} from "#contract/capture/raw-media.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import { logInfo, logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { Cancel, Schedule } from "../../common/timers.ts"
import { RecallPermissionStatus } from "../sdk/recall-events.ts"
import type { RecallSdk } from "../sdk/recall-sdk.ts"
import { makePayloadReader, subscribeToSdk } from "../sdk/sdk-subscription.ts"
import { platformForSdkPermission, SDK_PERMISSION_BY_PLATFORM } from "./raw-media-permissions.ts"

const SETUP_REQUEST_TIMEOUT = Duration.seconds(30)
/** Releases the lock after a request that never completes. Until then, it may still be changing the meeting app. */
const SETUP_BACKSTOP_MS = 120_000
/** The SDK answers before it knows the outcome, so the lock is kept until a status arrives, or for this long. */
const SETUP_SETTLE_MS = 15_000

export interface RawMediaSetup {
  readonly getStatuses: () => RawMediaStatuses
  /** The platform whose setup is in progress. */
  readonly getSetupLock: () => RawMediaPlatform | null
  readonly setTeamsMeetSetupEnabled: (enabled: boolean) => void
  readonly request: (platform: RawMediaPlatform) => Effect.Effect<RawMediaSetupResponse>
  readonly subscribe: (listener: (change: RawMediaStatusChangedPayload) => void) => Unsubscribe
  readonly subscribeSetupLock: (listener: (holder: RawMediaPlatform | null) => void) => Unsubscribe
  readonly dispose: () => void
}

export interface RawMediaSetupDeps {
  readonly recallSdk: Pick<RecallSdk, "addEventListener" | "removeEventListener" | "requestPermission">
  readonly platform: Platform
  readonly isRecordingActive: () => boolean
  readonly isMeetingDetected: () => boolean
  readonly scheduleTimeout: Schedule
  readonly runFork: RunFork
}

interface Claim {
  readonly platform: RawMediaPlatform
  cancelRelease: Cancel
  inFlight: boolean
}

const toStatus = (status: string): RawMediaStatus => (Schema.is(RawMediaStatus)(status) ? status : "error")

/** Lets the user give the SDK direct access to a meeting app's media: one app at a time, and never during a call. */
export const makeRawMediaSetup = (deps: RawMediaSetupDeps): RawMediaSetup => {
  const { recallSdk, runFork, scheduleTimeout } = deps
  const statusChanges = makeListenerRegistry<RawMediaStatusChangedPayload>()
  const lockChanges = makeListenerRegistry<RawMediaPlatform | null>()
  let statuses: RawMediaStatuses = { zoom: "not_requested", teams: "not_requested", meet: "not_requested" }
  let teamsMeetSetupEnabled = false
  let pending: Claim | null = null

  const release = (claim: Claim) => {
    if (pending !== claim) return
    claim.cancelRelease()
    pending = null
    lockChanges.emit(null)
  }

  const takeLock = (platform: RawMediaPlatform): Claim => {
    const cancelRelease = scheduleTimeout(() => release(claim), SETUP_BACKSTOP_MS)
    const claim: Claim = { platform, cancelRelease, inFlight: true }
    pending = claim
    lockChanges.emit(platform)
    return claim
  }

  const refusalOf = (platform: RawMediaPlatform): RawMediaSetupRefusal | null => {
    if (deps.platform !== "darwin") return "unsupported_platform"
    if (platform !== "zoom" && !teamsMeetSetupEnabled) return "not_enabled"
    if (deps.isRecordingActive()) return "recording_active"
    if (deps.isMeetingDetected()) return "meeting_in_progress"
    return pending ? "setup_in_progress" : null
  }

  /** Returns why the setup failed, or null. */
  const askSdk = Effect.fnUntraced(function* (claim: Claim): Effect.fn.Return<RawMediaSetupRefusal | null> {
    const { platform } = claim
    const errorTag = yield* recallSdk
      .requestPermission(SDK_PERMISSION_BY_PLATFORM[platform])
      .pipe(
        Effect.match({ onSuccess: () => null, onFailure: ({ _tag }) => _tag }),
        Effect.timeoutOrElse({ duration: SETUP_REQUEST_TIMEOUT, orElse: () => Effect.succeed("Timeout" as const) }),
      )
    claim.inFlight = false
    if (errorTag === null) {
      claim.cancelRelease()
      if (pending === claim) claim.cancelRelease = scheduleTimeout(() => release(claim), SETUP_SETTLE_MS)
      return null
    }
    yield* logWarning("Raw Media setup request failed", { platform, errorTag })
    if (errorTag === "Timeout") return "setup_unanswered"
    release(claim)
    return "sdk_unavailable"
  })

  const request = Effect.fnUntraced(function* (platform: RawMediaPlatform): Effect.fn.Return<RawMediaSetupResponse> {
    const reason = refusalOf(platform) ?? (yield* askSdk(takeLock(platform)))
    if (reason === null) return { status: "ok" }
    yield* logInfo("Raw Media setup refused", { platform, reason })
    return { status: "refused", reason }
  })

  const warning = "Raw Media ignored a malformed permission-status event"
  const readEvent = makePayloadReader(RecallPermissionStatus, warning, runFork)
  const unsubscribe = subscribeToSdk(recallSdk, "permission-status", (payload) => {
    const event = readEvent(payload)
    const platform = event && platformForSdkPermission(event.permission)
    if (!event || !platform) return
    if (pending?.platform === platform && !pending.inFlight) release(pending)
    const [from, to] = [statuses[platform], toStatus(event.status)]
    if (from === to) return
    statuses = { ...statuses, [platform]: to }
    runFork(logInfo("Raw Media status changed", { platform, from, to }))
    statusChanges.emit({ platform, status: to })
  })

  return {
    getStatuses: () => statuses,
    getSetupLock: () => pending?.platform ?? null,
    setTeamsMeetSetupEnabled: (enabled) => void (teamsMeetSetupEnabled = enabled),
    request,
    subscribe: statusChanges.add,
    subscribeSetupLock: lockChanges.add,
    dispose: () => {
      if (pending) release(pending)
      unsubscribe()
    },
  }
}
