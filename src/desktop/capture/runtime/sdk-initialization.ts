/*
 * Brings the SDK up and takes it down again, with `sdkInited` as the record of its state.
 * `initLock` lets one initialization, one `markDown` or the quit's check run at a time, so that
 * record changes only under the lock. At the quit, `settleAtQuit` waits a limited time for an
 * attempt in progress. If that doesn't end, the two sides share `quitGaveUpOnSdkInit`, and an
 * initialization that succeeds late shuts the SDK down itself.
 */
import { Duration, Effect, Option, Semaphore } from "effect"
import type { TrayState } from "#contract/overlay/tray.ts"
import { logError, logWarning } from "../../common/log-lines.ts"
import type { PermissionService } from "../permissions/permission-service.ts"
import type { RecallSdk } from "../sdk/recall-sdk.ts"

/** How long a single step may delay the quit. */
export const SHUTDOWN_DRAIN_TIMEOUT = Duration.seconds(3)

export interface SdkInitializationDeps {
  readonly recallSdk: Pick<RecallSdk, "init" | "shutdown">
  readonly recallApiUrl: string
  readonly permissions: Pick<PermissionService, "bootGateBlockedBy" | "trayState">
  readonly tray: { readonly setState: (state: TrayState) => void }
}

/** Initializes the SDK, one attempt at a time, and shuts it down when the app quits. */
export const makeSdkInitialization = (
  { permissions, recallApiUrl, recallSdk, tray }: SdkInitializationDeps,
  isShuttingDown: () => boolean,
) => {
  const initLock = Semaphore.makeUnsafe(1)
  // The quit and a late initialization may both want to shut down an SDK of unknown state. This
  // lock makes the second wait for the first.
  const unknownStateLock = Semaphore.makeUnsafe(1)
  let sdkInited = false
  // Set when an initialization is interrupted, because the SDK may have come up anyway. It is not
  // reset, so the quit then shuts the SDK down even if `sdkInited` is false.
  let sdkInitAbandoned = false
  let quitGaveUpOnSdkInit = false
  let isFailureShown = false

  // Leaves the tray alone unless there is a failure to show or an earlier one to clear, so a first
  // successful start doesn't touch it.
  const showFailure = (hasFailed: boolean): void => {
    if (hasFailed || isFailureShown) tray.setState(hasFailed ? "error" : permissions.trayState())
    isFailureShown = hasFailed
  }

  /** A failed shutdown is only logged, so that the steps after it still run. */
  const shutDown = (failureText: string) =>
    Effect.suspend(recallSdk.shutdown).pipe(Effect.catch(({ message }) => logError(failureText, { error: message })))

  const shutDownSdkOfUnknownState = (context: string) =>
    Effect.suspend(recallSdk.shutdown).pipe(
      Effect.catch(({ message }) =>
        logWarning(`${context}: Recall SDK was not running to shut down`, { error: message }),
      ),
      unknownStateLock.withPermit,
    )

  // Doesn't fail when the SDK refuses: the error is logged and shown in the tray, and callers
  // learn the outcome from `sdkInited`. Missing permissions only defer the attempt and show no
  // failure.
  const initialize = Effect.gen(function* () {
    if (sdkInited || isShuttingDown()) return
    const permission = permissions.bootGateBlockedBy()
    if (permission !== null) {
      return yield* logWarning("Recall SDK init deferred: boot-gate permissions not all granted", { permission })
    }
    // The app asks for permissions itself, when the user is ready for the prompts.
    yield* recallSdk
      .init({ apiUrl: recallApiUrl, acquirePermissionsOnStartup: [] })
      .pipe(Effect.onInterrupt(() => Effect.sync(() => (sdkInitAbandoned = true))))
    // The quit has already tried its shutdown, perhaps before the SDK was up, so it is repeated
    // here and `sdkInited` stays false.
    if (quitGaveUpOnSdkInit) return yield* shutDownSdkOfUnknownState("late init after quit")
    sdkInited = true
    showFailure(false)
  }).pipe(
    Effect.catch(({ message }) =>
      Effect.map(logError("Recall SDK init failed — capture disabled", { error: message }), () => showFailure(true)),
    ),
  )

  const settleAtQuit = Effect.gen(function* () {
    const inited = yield* Effect.sync(() => sdkInited).pipe(
      initLock.withPermit,
      Effect.timeoutOption(SHUTDOWN_DRAIN_TIMEOUT),
    )
    // None means that the lock wasn't free within three seconds. With an initialization of five
    // seconds, the quit goes on after three, and the attempt finds this flag two seconds later.
    if (Option.isNone(inited)) quitGaveUpOnSdkInit = true
    if (Option.isNone(inited) || sdkInitAbandoned) {
      yield* logWarning(
        "shutdown: Recall SDK init did not settle before quit; shutting the SDK down in case its sidecar is up",
      )
      yield* shutDownSdkOfUnknownState("shutdown")
    } else if (inited.value) yield* shutDown("Recall SDK shutdown failed")
  })

  return {
    isInitialized: (): boolean => sdkInited,
    ensureInitialized: initLock.withPermit(Effect.map(initialize, () => sdkInited)),
    markDown: initLock.withPermit(Effect.sync(() => void (sdkInited = false))),
    shutDown,
    settleAtQuit,
  }
}
