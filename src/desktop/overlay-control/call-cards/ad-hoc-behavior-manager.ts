import { Effect } from "effect"
import type { AdHocBehavior } from "#contract/capture/recording-mode.ts"

/** The user's setting whether unplanned calls are recorded without asking. */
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
