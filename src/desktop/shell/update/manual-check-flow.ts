import { Effect, Fiber } from "effect"
import type { SendToPage } from "#contract/bridge/channel-schemas.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { CheckOptions, UpdateCheck } from "./auto-updater.ts"
import { makeUpdateToastNotifier } from "./update-toast-notifier.ts"

export interface ManualCheckFlow {
  /** Does nothing while a check runs. */
  readonly trigger: () => void
  readonly shutdown: Effect.Effect<void>
}

/** "Check for Updates…" in the menu, the tray or the web app. Unlike a background check, it always reports a result. */
export const makeManualCheckFlow = (deps: {
  readonly send: SendToPage
  readonly checkForUpdateNow: (options: CheckOptions) => UpdateCheck
  readonly onCheckingChanged: (isChecking: boolean) => void
  readonly runFork: RunFork
}): ManualCheckFlow => {
  const notifier = makeUpdateToastNotifier(deps.send)
  let isInFlight = false
  let running: Fiber.Fiber<void> | undefined

  const setInFlight = (value: boolean) => {
    isInFlight = value
    deps.onCheckingChanged(value)
  }

  const check = Effect.gen(function* () {
    notifier.checking()
    // The updater itself reports a release that it finds.
    if (!(yield* deps.checkForUpdateNow({ manual: true }))) notifier.upToDate()
  }).pipe(
    Effect.catch((error) => Effect.map(Effect.logWarning("Manual update check failed", error), notifier.checkFailed)),
    Effect.ensuring(Effect.sync(() => setInFlight(false))),
  )

  return {
    trigger: () => {
      if (isInFlight) return
      setInFlight(true)
      running = deps.runFork(check)
    },
    shutdown: Effect.suspend(() => (running ? Fiber.interrupt(running) : Effect.void)),
  }
}
