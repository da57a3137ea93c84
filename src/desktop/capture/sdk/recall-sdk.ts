import { Deferred, Duration, Effect, Schema } from "effect"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import type {
  RecallEventSource,
  RecallSdkModule,
  StartRecordingRequest,
  StopRecordingRequest,
} from "./recall-sdk-module.ts"
import { subscribeToSdk } from "./sdk-subscription.ts"
import { waitInHalves } from "./wait-in-halves.ts"

const SDK_NOT_RUNNING_REJECTION = "The Desktop SDK is not started or is no longer accepting commands"

export class RecallSdkError extends Schema.TaggedError<RecallSdkError>()("RecallSdkError", {
  message: Schema.String,
}) {}

export interface SidecarExit {
  readonly code: number
  /** Empty when no signal ended the process. */
  readonly signal: string
  readonly clean: boolean
  /** Since the last start-up, or since the exit before this one. */
  readonly uptimeMs: number
}

export interface RecallSdkTuning {
  readonly shutdownTimeout: Duration.Input
  readonly exitGrace: Duration.Input
  readonly probeTimeout: Duration.Input
  readonly monotonicNowMs: () => number
}

export interface RecallInitOptions {
  readonly apiUrl: string
  readonly acquirePermissionsOnStartup?: ReadonlyArray<string>
}

export interface RecallSdk extends RecallEventSource {
  readonly init: (options: RecallInitOptions) => Effect.Effect<void, RecallSdkError>
  readonly requestPermission: (permission: string) => Effect.Effect<void, RecallSdkError>
  readonly prepareDesktopAudioRecording: () => Effect.Effect<string, RecallSdkError>
  readonly startRecording: (request: StartRecordingRequest) => Effect.Effect<void, RecallSdkError>
  readonly stopRecording: (request: StopRecordingRequest) => Effect.Effect<void, RecallSdkError>
  readonly shutdown: () => Effect.Effect<void, RecallSdkError>
  /** Exits of the sidecar that neither a start-up nor a shutdown caused. */
  readonly onUnexpectedExit: (listener: (exit: SidecarExit) => void) => Unsubscribe
  readonly isRunning: () => Effect.Effect<boolean>
}

export const isCleanExit = ({ code, signal }: Pick<SidecarExit, "code" | "signal">): boolean =>
  signal === "" ? code === 0 : signal === "SIGINT" || signal === "SIGTERM"

/** Every request to the module passes here, so that none can wait forever for a sidecar that has hung. */
const call = <A>(operation: string, limit: Duration.Input, run: () => Promise<A>): Effect.Effect<A, RecallSdkError> =>
  Effect.tryPromise({
    try: run,
    catch: (cause) => new RecallSdkError({ message: `Recall SDK ${operation} failed: ${String(cause)}` }),
  }).pipe(
    Effect.raceFirst(
      Effect.flatMap(waitInHalves(limit), () =>
        Effect.fail(new RecallSdkError({ message: `Recall SDK ${operation} timed out` })),
      ),
    ),
  )

const INIT_LIMIT = "30 seconds"
/** Longer than the wait for a recording's own events, whose error says more. */
const REQUEST_LIMIT = "20 seconds"
/** Setting up a meeting app's raw media asks the user. */
const PERMISSION_PROMPT_LIMIT = "10 minutes"

/** The only adapter to the vendor's module. Adds typed errors, time limits and a retry at start-up. */
export const makeRecallSdk = (
  module: RecallSdkModule,
  {
    shutdownTimeout = "10 seconds",
    exitGrace = "3 seconds",
    probeTimeout = "5 seconds",
    monotonicNowMs = () => performance.now(),
  }: Partial<RecallSdkTuning> = {},
): RecallSdk => {
  const exits = makeListenerRegistry<SidecarExit>()
  let watchingExits = false
  let upSince = 0
  let startUpInFlight: Promise<unknown> | null = null

  module.addEventListener("shutdown", (payload) => {
    if (!watchingExits) return
    const { code, signal } = payload as Pick<SidecarExit, "code" | "signal">
    const uptimeMs = monotonicNowMs() - upSince
    upSince = monotonicNowMs()
    exits.emit({ code, signal, clean: isCleanExit({ code, signal }), uptimeMs })
  })

  /** `startUpInFlight` ends with the module's call, which goes on even if this task is interrupted. */
  const startUp = ({ acquirePermissionsOnStartup = [], apiUrl }: RecallInitOptions) =>
    call("init", INIT_LIMIT, () => {
      const pending = module.init({
        apiUrl,
        api_url: apiUrl,
        acquirePermissionsOnStartup: [...acquirePermissionsOnStartup],
      })
      const forget = () => {
        if (startUpInFlight === settled) startUpInFlight = null
      }
      const settled: Promise<void> = pending.then(forget, forget)
      startUpInFlight = settled
      return pending
    })

  const shutDownWithin = (limit: Duration.Input) => call("shutdown", limit, () => module.shutdown())

  const tearDownSidecar = Effect.suspend(() => {
    const exited = Deferred.makeUnsafe<void>()
    const unsubscribe = subscribeToSdk(module, "shutdown", () => Deferred.doneUnsafe(exited, Effect.void))
    watchingExits = false
    const awaitExit = Effect.timeoutOrElse(Deferred.await(exited), {
      duration: exitGrace,
      orElse: () => Effect.logWarning("Recall SDK sidecar did not report exit before re-init"),
    })
    // After a failed start-up there may be no sidecar to shut down, so errors are ignored here. The caller gets the
    // start-up's own error.
    return shutDownWithin(shutdownTimeout).pipe(
      Effect.ignore,
      Effect.andThen(awaitExit),
      Effect.ensuring(Effect.sync(unsubscribe)),
    )
  })

  const init = Effect.fnUntraced(function* (options: RecallInitOptions) {
    watchingExits = false
    yield* startUp(options).pipe(
      Effect.tapError(() => tearDownSidecar),
      Effect.retry({ times: 1 }),
    )
    watchingExits = true
    upSince = monotonicNowMs()
  })

  const shutdown = Effect.fnUntraced(function* () {
    const budgetMs = Duration.toMillis(shutdownTimeout)
    const begunAt = monotonicNowMs()
    const inFlight = startUpInFlight
    if (inFlight) {
      yield* Effect.promise(() => inFlight).pipe(Effect.timeoutOption(budgetMs / 2))
    }
    watchingExits = false
    yield* shutDownWithin(Math.max(0, budgetMs - (monotonicNowMs() - begunAt)))
  })

  const isRunning = () =>
    call("listDevices", REQUEST_LIMIT, () => module.listDevices()).pipe(
      // Any other rejection still comes from a running sidecar.
      Effect.match({ onSuccess: () => true, onFailure: ({ message }) => !message.includes(SDK_NOT_RUNNING_REJECTION) }),
      Effect.timeoutOrElse({ duration: probeTimeout, orElse: () => Effect.succeed(false) }),
    )

  return {
    init,
    requestPermission: (name) =>
      Effect.asVoid(call("requestPermission", PERMISSION_PROMPT_LIMIT, () => module.requestPermission(name))),
    addEventListener: (type, listener) => module.addEventListener(type, listener),
    removeEventListener: (type, listener) => module.removeEventListener(type, listener),
    prepareDesktopAudioRecording: () =>
      call("prepareDesktopAudioRecording", REQUEST_LIMIT, () => module.prepareDesktopAudioRecording()),
    startRecording: (request) =>
      Effect.asVoid(call("startRecording", REQUEST_LIMIT, () => module.startRecording(request))),
    stopRecording: (request) =>
      Effect.asVoid(call("stopRecording", REQUEST_LIMIT, () => module.stopRecording(request))),
    shutdown,
    onUnexpectedExit: exits.add,
    isRunning,
  }
}
