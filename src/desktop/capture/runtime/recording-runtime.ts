import { type Duration, Effect, Semaphore } from "effect"
import { errorText, logError, logInfo, logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeTaskGroup } from "../../common/task-group.ts"
import type { CapturePermission } from "../permissions/permission-gates.ts"
import type { PermissionService } from "../permissions/permission-service.ts"
import type { CaptureSdkBindings } from "../sdk/capture-sdk-bindings.ts"
import type { MeetingDetector } from "../sdk/recall-meeting-detector.ts"
import type { RecallSdk } from "../sdk/recall-sdk.ts"
import {
  DEFAULT_APP_RECOVERY_LIMIT,
  makeRuntimeExitRecovery,
  type RuntimeExitRecovery,
} from "./runtime-exit-recovery.ts"
import { makeSdkInitialization, type SdkInitializationDeps } from "./sdk-initialization.ts"

const FIRST_START_RETRY_MS = 15_000
const MAX_START_RETRY_MS = 60_000

export interface RecordingRuntime {
  /**
   * Watches for exits of the SDK's sidecar process and, if the required permissions are granted, starts the SDK.
   * Doesn't wait for the SDK, which may hang.
   */
  readonly start: () => void
  /** Returns whether the SDK is initialized afterwards. */
  readonly ensureSdkInitialized: Effect.Effect<boolean>
  /** Starts the SDK and then meeting detection, which later restarts also restore. */
  readonly ensureRecordingRuntime: Effect.Effect<void>
  /** Must be called when the computer wakes up, because the sidecar may not have survived the sleep. */
  readonly rearmRecordingRuntime: () => void
  /** Restarts an SDK that has hung. To be called when it fails to start a recording. */
  readonly checkSdk: () => void
  /** False while the SDK restarts or may have to. */
  readonly isReady: () => boolean
  readonly onRuntimeExitEpisode: RuntimeExitRecovery["onEpisodeSettled"]
  /** The first step of a quit: prevents new starts, and ends restarts and the recovery from sidecar exits. */
  readonly beginShutdown: Effect.Effect<void>
  /** The step of a quit after the recording has stopped: shuts the SDK down if it is, or may be, running. */
  readonly settleSdk: Effect.Effect<void>
}

export interface RecordingRuntimeDeps extends SdkInitializationDeps {
  readonly recallSdk: Pick<RecallSdk, "init" | "isRunning" | "onUnexpectedExit" | "shutdown">
  readonly permissions: Pick<
    PermissionService,
    "bootGateBlockedBy" | "bootGateSatisfied" | "captureBlocked" | "subscribe" | "trayState"
  >
  readonly detector: Pick<MeetingDetector, "start" | "stop">
  readonly orchestrator: {
    readonly start: () => void
    readonly stop: () => void
    readonly isRecording: () => boolean
    readonly decideAgain: () => void
    readonly noteAwake: () => void
    readonly stopForRevokedPermission: (permission: CapturePermission) => Effect.Effect<void>
    readonly endActiveRecordingForRuntimeExit: Effect.Effect<void>
  }
  readonly bindings: Pick<CaptureSdkBindings, "endForRuntimeExit">
  readonly health: { readonly noteRuntimeExit: () => void }
  readonly runFork: RunFork
  readonly monotonicNowMs?: (() => number) | undefined
}

/** Starts and stops the SDK and meeting detection. Triggers may come at any time, even several at once. */
export const makeRecordingRuntime = (deps: RecordingRuntimeDeps): RecordingRuntime => {
  const { detector, orchestrator, permissions, recallSdk, runFork } = deps
  let shuttingDown = false
  let detectionWanted = false
  let detectionStarting = false
  let detectionStarted = false
  let listening = false
  let cycling = false
  let checks = 0
  let failedStarts = 0

  const sdk = makeSdkInitialization(deps, () => shuttingDown)
  /** Always acquired before the lock of the SDK's initialization, never while that is held. */
  const restartLock = Semaphore.makeUnsafe(1)
  const runtimeWork = makeTaskGroup(runFork)

  const startRuntimeWork = (task: Effect.Effect<unknown>) => {
    if (!shuttingDown) runtimeWork.start(task)
  }

  const startRetry = makeTaskGroup(runFork)
  const retryStartIn = (delay: Duration.Input): void => {
    startRetry.interrupt()
    startRetry.start(Effect.sync(() => startRuntimeWork(restore)).pipe(Effect.delay(delay)))
  }

  const ensureRecordingRuntime: Effect.Effect<void> = Effect.gen(function* () {
    detectionWanted = true
    if (detectionStarted || detectionStarting) return
    detectionStarting = true
    const sdkIsUp = yield* Effect.ensuring(
      sdk.ensureInitialized,
      Effect.sync(() => (detectionStarting = false)),
    )
    if (shuttingDown) return
    if (!sdkIsUp) {
      if (permissions.bootGateSatisfied()) {
        retryStartIn(Math.min(FIRST_START_RETRY_MS * 2 ** failedStarts++, MAX_START_RETRY_MS))
      }
      return yield* logError(
        "recording runtime boot failed: Recall SDK not initialized — auto meeting-detection is OFF (will retry on the next trigger)",
      )
    }
    startRetry.interrupt()
    failedStarts = 0
    detectionStarted = true
    listening = true
    // First, because the detector announces a call that is already open.
    orchestrator.start()
    yield* Effect.catchDefect(detector.start, (defect) =>
      logWarning("Meeting detector failed to start", { error: errorText(defect) }),
    )
    yield* logInfo("recording runtime booted: auto meeting-detection is ON")
  })

  const stopListening = () => {
    if (listening) orchestrator.stop()
    listening = false
    detector.stop()
  }

  const takeDown = Effect.fnUntraced(function* (stopSdk: Effect.Effect<void>) {
    stopListening()
    yield* stopSdk
    yield* sdk.markDown
    // A sign-in may have started detection during the waits, and `restore` would start it a second time.
    stopListening()
    detectionStarted = false
  })

  const restore: Effect.Effect<void> = Effect.suspend(() =>
    detectionWanted ? ensureRecordingRuntime : Effect.asVoid(sdk.ensureInitialized),
  )

  /** The caller must hold the restart lock. */
  const restart = Effect.fnUntraced(function* (stopSdk: Effect.Effect<void>) {
    if (shuttingDown) return false
    yield* takeDown(stopSdk)
    if (shuttingDown) return false
    yield* restore
    return sdk.isInitialized()
  })

  /** Restarts the SDK, because the sidecar only sees permissions that were granted before its start. */
  const regrantCycle = Effect.suspend(() => {
    if (cycling || orchestrator.isRecording()) return Effect.void
    cycling = true
    const endCycle = Effect.sync(() => void (cycling = false))
    const stopSdk = Effect.andThen(sdk.shutDown("Recall SDK shutdown failed during permission-regrant cycle"), endCycle)
    // A recording may have begun during the wait for the lock, and a restart would end it silently.
    return restartLock.withPermit(
      Effect.suspend(() => (orchestrator.isRecording() ? endCycle : Effect.asVoid(restart(stopSdk)))),
    )
  })

  const wakeRearm = Effect.gen(function* () {
    const mayHang = sdk.isInitialized() && !orchestrator.isRecording()
    const hangs = mayHang && !(yield* recallSdk.isRunning()) && !orchestrator.isRecording()
    yield* hangs ? restart(sdk.shutDown("Recall SDK shutdown failed during wake re-arm")) : restore
  }).pipe(restartLock.withPermit)

  /** No recording starts during the check, because that would keep a hanging SDK from being restarted. */
  const checkSdk = Effect.acquireUseRelease(
    Effect.sync(() => checks++),
    () => wakeRearm,
    () =>
      Effect.sync(() => {
        checks--
        orchestrator.decideAgain()
      }),
  )

  const recovery = makeRuntimeExitRecovery({
    onUnexpectedExit: recallSdk.onUnexpectedExit,
    isSdkRunning: Effect.suspend(recallSdk.isRunning),
    reinitialize: restartLock.withPermit(restart(Effect.void)),
    release: Effect.map(restartLock.withPermit(takeDown(Effect.void)), () =>
      retryStartIn(DEFAULT_APP_RECOVERY_LIMIT.windowMs),
    ),
    endRecording: Effect.suspend(() => {
      deps.health.noteRuntimeExit()
      deps.bindings.endForRuntimeExit()
      return orchestrator.endActiveRecordingForRuntimeExit
    }),
    isRecording: orchestrator.isRecording,
    runFork,
    monotonicNowMs: deps.monotonicNowMs,
  })

  recovery.onEpisodeSettled(orchestrator.decideAgain)

  // Watches the boot gate as a whole, because the user may grant its permissions in any order.
  let bootGateWasOpen = permissions.bootGateSatisfied()
  permissions.subscribe(() => {
    const opened = !bootGateWasOpen && permissions.bootGateSatisfied()
    bootGateWasOpen = permissions.bootGateSatisfied()
    if (opened) startRuntimeWork(detectionStarted ? regrantCycle : restore)
  })

  let captureWasClear = permissions.captureBlocked() === null
  permissions.subscribe(() => {
    const missing = permissions.captureBlocked()
    const revoked = captureWasClear ? missing : null
    const isGrantedAgain = !captureWasClear && missing === null
    captureWasClear = missing === null
    if (isGrantedAgain) orchestrator.decideAgain()
    if (revoked !== null) runFork(orchestrator.stopForRevokedPermission(revoked))
  })

  return {
    start: () => {
      recovery.start()
      if (permissions.bootGateSatisfied()) startRuntimeWork(sdk.ensureInitialized)
    },
    ensureSdkInitialized: sdk.ensureInitialized,
    ensureRecordingRuntime,
    rearmRecordingRuntime: () => {
      orchestrator.noteAwake()
      if (permissions.bootGateSatisfied()) startRuntimeWork(checkSdk)
    },
    checkSdk: () => {
      if (!recovery.isUnderWay()) startRuntimeWork(checkSdk)
    },
    isReady: () => detectionStarted && !cycling && checks === 0 && !recovery.isUnderWay(),
    onRuntimeExitEpisode: recovery.onEpisodeSettled,
    beginShutdown: Effect.suspend(() => {
      shuttingDown = true
      startRetry.interrupt()
      runtimeWork.interrupt()
      return recovery.stop
    }),
    settleSdk: sdk.settleAtQuit,
  }
}
