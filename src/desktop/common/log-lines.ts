import { Effect } from "effect"

type Annotations = Readonly<Record<string, unknown>>

/** Stands in a log line for a value that is missing. */
export const NONE = "<none>"

const at =
  (log: (message: string) => Effect.Effect<void>) =>
  (message: string, annotations: Annotations = {}): Effect.Effect<void> =>
    Effect.annotateLogs(log(message), annotations)

export const logDebug = at(Effect.logDebug)
export const logInfo = at(Effect.logInfo)
export const logWarning = at(Effect.logWarning)
export const logError = at(Effect.logError)

/** A warning from a plain callback, where there is no task to write it in. */
export type WarningLogger = (message: string, error?: unknown) => void

export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** For a read that feeds a decision: its failure is logged, and the decision goes on with the fallback. */
export const orWarn =
  <const B>(message: string, fallback: B) =>
  <A, E>(read: Effect.Effect<A, E>): Effect.Effect<A | B> =>
    Effect.catch(read, (error) => Effect.as(logWarning(message, { error: errorText(error) }), fallback))

/** For a step whose crash must not keep the steps after it from running. */
export const orLogCrash =
  (message: string) =>
  <A>(step: Effect.Effect<A>): Effect.Effect<void> =>
    Effect.catchDefect(Effect.asVoid(step), (defect) => logError(message, { error: errorText(defect) }))
