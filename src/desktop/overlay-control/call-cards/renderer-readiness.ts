import { Effect, Schedule } from "effect"

const CALL_CARD_LISTENER_WAIT_MS = 10_000
const LISTENER_POLL_MS = 100

/** Whether the web app in the main window can receive a start command now. */
export type RendererReadiness = "ready" | "no_window" | "no_listener"

/** Waits until the web app is ready, since its window may just have been opened. Returns the last reading. */
export const waitForRendererReadiness = (read: () => RendererReadiness): Effect.Effect<RendererReadiness> =>
  Effect.sync(read).pipe(
    Effect.repeat({ until: (readiness) => readiness === "ready", schedule: Schedule.spaced(LISTENER_POLL_MS) }),
    Effect.timeoutOrElse({ duration: CALL_CARD_LISTENER_WAIT_MS, orElse: () => Effect.sync(read) }),
  )
