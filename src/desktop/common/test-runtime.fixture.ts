import { Cause, Clock, Duration, Effect, Logger, References } from "effect"
import { makeManualClock } from "#local/manual-clock.ts"
import type { RunFork } from "./run-fork.ts"
import type { Schedule } from "./timers.ts"

export interface LoggedLine {
  readonly level: string
  readonly message: string
  readonly annotations: Readonly<Record<string, unknown>>
}

/**
 * A runtime for tests: one manual clock for `now`, timers, `Effect.sleep` and `Effect.timeout`, and the recorded log.
 */
export const makeTestRuntime = (start = Date.UTC(2026, 2, 10, 9)) => {
  const { advance, now, pendingTimers, schedule: scheduleTimeout, sleep } = makeManualClock(start)
  const scheduleInterval: Schedule = (callback, ms) => {
    const tick = () => {
      cancel = scheduleTimeout(tick, ms)
      callback()
    }
    let cancel = scheduleTimeout(tick, ms)
    return () => cancel()
  }
  const nanos = () => BigInt(now()) * 1_000_000n
  const clock: Clock.Clock = {
    currentTimeMillisUnsafe: now,
    currentTimeMillis: Effect.sync(now),
    currentTimeNanosUnsafe: nanos,
    currentTimeNanos: Effect.sync(nanos),
    monotonicTimeNanosUnsafe: nanos,
    monotonicTimeNanos: Effect.sync(nanos),
    sleep: (duration) =>
      Effect.callback<void>((resume) =>
        Effect.sync(scheduleTimeout(() => resume(Effect.void), Duration.toMillis(duration))),
      ),
  }

  const logs: Array<LoggedLine> = []
  const logger = Logger.make(({ cause, fiber, logLevel, message }) => {
    const annotations = fiber.getRef(References.CurrentLogAnnotations)
    logs.push({
      level: logLevel,
      message: [message].flat().join(" "),
      annotations: cause.reasons.length > 0 ? { ...annotations, cause: Cause.pretty(cause) } : annotations,
    })
  })
  const provide = <A, E>(task: Effect.Effect<A, E>) =>
    task.pipe(
      Effect.provideService(Clock.Clock, clock),
      Effect.provideService(Logger.CurrentLoggers, new Set([logger])),
      Effect.provideService(References.MinimumLogLevel, "All"),
    )
  const runFork: RunFork = (task) =>
    Effect.runFork(
      provide(
        Effect.tapCause(task, (cause) =>
          Cause.hasInterruptsOnly(cause) ? Effect.void : Effect.logError("background task failed", cause),
        ),
      ),
    )

  return {
    now,
    pendingTimers,
    scheduleTimeout,
    scheduleInterval,
    advance,
    sleep,
    runFork,
    run: <A, E>(task: Effect.Effect<A, E>): Promise<A> => Effect.runPromise(provide(task)),
    logs,
    /** The lines whose message contains the text. */
    logged: (text: string): ReadonlyArray<LoggedLine> => logs.filter(({ message }) => message.includes(text)),
  }
}
export type TestRuntime = ReturnType<typeof makeTestRuntime>
