import { Effect } from "effect"
import type { AdHocBehavior } from "#contract/capture/recording-mode.ts"

/** Reads and changes the user's setting for recording unplanned calls without asking. */
export interface AdHocBehaviorManager<E> {
  readonly getAdHocBehavior: Effect.Effect<AdHocBehavior, E>
  readonly setAdHocBehavior: (value: AdHocBehavior) => Effect.Effect<unknown, E>
}

export const makeAdHocBehaviorManager = <E>(bindings: {
  readonly readSettings: Effect.Effect<{ readonly adHocBehavior: AdHocBehavior }, E>
  readonly setAdHocBehavior: (value: AdHocBehavior) => Effect.Effect<unknown, E>
}): AdHocBehaviorManager<E> => ({
  getAdHocBehavior: Effect.map(bindings.readSettings, ({ adHocBehavior }) => adHocBehavior),
  setAdHocBehavior: bindings.setAdHocBehavior,
})
