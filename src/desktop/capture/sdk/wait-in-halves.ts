import { Duration, Effect } from "effect"

/**
 * A time limit for the SDK that allows for the computer's sleep: on waking, overdue timers fire before the SDK's answers
 * and events arrive. Such a timer then ends only the first half of the wait.
 */
export const waitInHalves = (limit: Duration.Input): Effect.Effect<void> => {
  const half = Effect.sleep(Duration.toMillis(limit) / 2)
  return Effect.andThen(half, half)
}
