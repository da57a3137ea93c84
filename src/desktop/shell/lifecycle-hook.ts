import { type Effect, Schema } from "effect"

/** Aborts the start of the app, which then exits with code 1. */
export class BootstrapError extends Schema.TaggedError<BootstrapError>()("BootstrapError", {
  message: Schema.String,
}) {}

/** A long-lived service's place in the start, in list order, and in the shutdown, in reverse order. */
export interface LifecycleHook {
  readonly initialize: Effect.Effect<void, BootstrapError>
  readonly shutdown?: Effect.Effect<void, unknown>
}
