import { Effect } from "effect"
import { makeRecordingSdk } from "#local/recording-sdk/recording-sdk.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { makeActiveWindowRef } from "./active-window-ref.ts"
import { makeCaptureSdkBindings } from "./capture-sdk-bindings.ts"
import { makeRecallSdk } from "./recall-sdk.ts"

/** The app's real adapter with the local recording SDK, on a shared manual clock. The SDK isn't started yet. */
export const makeLocalSdk = () => {
  const runtime = makeTestRuntime()
  const { control, module } = makeRecordingSdk({ now: runtime.now, schedule: runtime.scheduleTimeout })
  const recallSdk = makeRecallSdk(module, { monotonicNowMs: runtime.now })

  /** Starts a task; `result` is its value or its error once it has ended. */
  const begin = <A, E>(task: Effect.Effect<A, E>) => {
    const running: { result: A | E | "pending"; interrupt: () => void } = {
      result: "pending",
      interrupt: () => fiber.interruptUnsafe(),
    }
    const keep = (result: A | E) => void (running.result = result)
    const fiber = runtime.runFork(Effect.match(task, { onSuccess: keep, onFailure: keep }))
    return running
  }

  return {
    ...runtime,
    control,
    module,
    recallSdk,
    begin,
    /** The task's result, or undefined if it hasn't ended, after `ms`. */
    resultOf: async <A, E>(task: Effect.Effect<A, E>, ms = 0) => {
      const running = begin(task)
      await runtime.advance(ms)
      return running.result
    },
    /** A call in which nobody speaks, and which doesn't end by itself. */
    openCall: (id: string) =>
      control.startCall({ window: { id, title: "Pilot", url: null, platform: "zoom" }, steps: [], endsAt: Infinity }),
  }
}

/** Capture bindings over a started SDK, with the call "w1" tracked. Recordings are named "rec-1", "rec-2" and so on. */
export const makeLocalBindings = async () => {
  const local = makeLocalSdk()
  await local.run(local.recallSdk.init({ apiUrl: "https://sdk.example" }))
  local.openCall("w1")
  const activeWindow = makeActiveWindowRef()
  activeWindow.set("w1")
  const backend = { minted: 0, refusal: null as string | null }
  /** How far the user has set the system clock forward. */
  const clock = { offsetMs: 0 }
  const mintSdkUploadToken = () =>
    backend.refusal === null
      ? Effect.succeed({ uploadToken: "token", recordingId: `rec-${++backend.minted}` })
      : Effect.fail({ message: backend.refusal })
  const bindings = makeCaptureSdkBindings({
    ...local,
    now: () => local.now() + clock.offsetMs,
    monotonicNowMs: local.now,
    apiClient: { mintSdkUploadToken },
    activeWindow,
  })
  const realtime = (event: string, data: unknown) => local.control.emit("realtime-event", { event, data: { data } })
  return { ...local, activeWindow, backend, bindings, clock, realtime }
}

/** Collects everything that a subscription delivers from now on. */
export const collect = <T>(subscribe: (listener: (value: T) => void) => unknown): Array<T> => {
  const values: Array<T> = []
  subscribe((value) => values.push(value))
  return values
}
