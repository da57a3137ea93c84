import { Duration, Effect } from "effect"

/**
 * For time limits on the SDK. After a sleep of the computer, an overdue timer runs before the SDK's answers and events
 * arrive. It then ends only one half of the wait.
 */
export const waitInHalves = (limit: Duration.Input): Effect.Effect<void> => {
  const half = Effect.sleep(Duration.toMillis(limit) / 2)
  return Effect.andThen(half, half)
}
