import { Effect } from "effect"
import { ALL_PERMISSION_KINDS, deepLinkFor, permissionOrderFor } from "#contract/capture/permission-descriptors.ts"
import type { PermissionKind, PermissionSnapshot, Platform } from "#contract/capture/permissions.ts"
import type { TrayState } from "#contract/overlay/tray.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import { logInfo } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { type CapturePermission, firstMissingBootGate, firstMissingCapture, trayStateFor } from "./permission-gates.ts"
import type { PermissionPort } from "./permission-port.ts"

/** No OS notifies an app of a revoked permission, so they are polled. A recording may go on for this long. */
export const DEFAULT_REVOCATION_POLL_MS = 5000

export interface PermissionService {
  readonly platform: Platform
  readonly getSnapshot: () => PermissionSnapshot
  readonly isGranted: (kind: PermissionKind) => boolean
  /** The first permission that a capture lacks, or null. */
  readonly captureBlocked: () => CapturePermission | null
  /** The same, after asking the OS again. */
  readonly captureBlockedLive: Effect.Effect<CapturePermission | null>
  readonly bootGateSatisfied: () => boolean
  readonly bootGateBlockedBy: () => PermissionKind | null
  readonly trayState: () => TrayState
  readonly subscribe: (listener: (snapshot: PermissionSnapshot) => void) => Unsubscribe
  readonly request: (kind: PermissionKind) => Effect.Effect<void>
  readonly openSettings: (kind: PermissionKind) => void
  readonly start: Effect.Effect<void>
  readonly stop: () => void
}

export interface PermissionServiceDeps {
  readonly port: PermissionPort
  readonly runFork: RunFork
  readonly subscribeAppFocus?: ((listener: () => void) => unknown) | undefined
  readonly revocationPollMs?: number
}

/** The live state of the OS permissions, and what follows from it for capture, the SDK's start and the tray. */
export const makePermissionService = ({
  port,
  revocationPollMs = DEFAULT_REVOCATION_POLL_MS,
  runFork,
  subscribeAppFocus,
}: PermissionServiceDeps): PermissionService => {
  const { platform } = port
  const changes = makeListenerRegistry<PermissionSnapshot>()
  const readSnapshot = (): PermissionSnapshot => ({
    microphone: port.read("microphone"),
    screen_recording: port.read("screen_recording"),
    accessibility: port.read("accessibility"),
  })
  let snapshot = readSnapshot()
  let stopped = false

  const refresh = () => {
    const next = readSnapshot()
    const changed = ALL_PERMISSION_KINDS.filter((kind) => next[kind] !== snapshot[kind])
    if (changed.length === 0) return
    for (const permission of changed) {
      const change = { permission, from: snapshot[permission], to: next[permission], platform }
      runFork(logInfo("Permission status changed", change))
    }
    snapshot = next
    changes.emit(next)
  }

  const refreshAll = Effect.ensuring(port.refreshAsyncStatuses, Effect.sync(refresh))
  const refreshInBackground = () => void runFork(refreshAll)

  const poll = Effect.sleep(Math.min(revocationPollMs, DEFAULT_REVOCATION_POLL_MS)).pipe(
    Effect.map(refreshInBackground),
    Effect.repeat({ until: () => stopped }),
  )

  const start = Effect.gen(function* () {
    if (permissionOrderFor(platform).length === 0) return
    if (platform === "darwin") port.onStatusEvent(refresh)
    // The user may be coming back from the OS settings.
    subscribeAppFocus?.(refreshInBackground)
    yield* refreshAll
    runFork(poll)
  })

  const captureBlocked = () => firstMissingCapture(snapshot, platform)
  const bootGateBlockedBy = () => firstMissingBootGate(snapshot, platform)

  return {
    platform,
    getSnapshot: () => snapshot,
    isGranted: (kind) => snapshot[kind] === "granted",
    captureBlocked,
    captureBlockedLive: Effect.map(refreshAll, captureBlocked),
    bootGateSatisfied: () => bootGateBlockedBy() === null,
    bootGateBlockedBy,
    trayState: () => trayStateFor(snapshot, platform),
    subscribe: changes.add,
    request: (kind) => Effect.andThen(port.request(kind), refreshAll),
    openSettings: (kind) => {
      const deepLink = deepLinkFor(kind, platform)
      if (deepLink !== "") port.openExternal(deepLink)
    },
    start,
    stop: () => void (stopped = true),
  }
}
