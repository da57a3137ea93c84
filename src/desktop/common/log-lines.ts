import { Effect } from "effect"

type Annotations = Readonly<Record<string, unknown>>

/** Logged in place of a missing value. */
export const NONE = "<none>"

const at =
  (log: (message: string) => Effect.Effect<void>) =>
  (message: string, annotations: Annotations = {}): Effect.Effect<void> =>
    Effect.annotateLogs(log(message), annotations)

export const logDebug = at(Effect.logDebug)
export const logInfo = at(Effect.logInfo)
export const logWarning = at(Effect.logWarning)
export const logError = at(Effect.logError)

/** Logs a warning from a plain callback, outside any Effect. */
export type WarningLogger = (message: string, error?: unknown) => void

export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** For a read with a usable fallback: its failure is logged, and the fallback returned. */
export const orWarn =
  <const B>(message: string, fallback: B) =>
  <A, E>(read: Effect.Effect<A, E>): Effect.Effect<A | B> =>
    Effect.catch(read, (error) => Effect.as(logWarning(message, { error: errorText(error) }), fallback))

/** For a step whose defect must not keep the following steps from running: it is only logged. */
export const orLogCrash =
  (message: string) =>
  <A>(step: Effect.Effect<A>): Effect.Effect<void> =>
    Effect.catchDefect(Effect.asVoid(step), (defect) => logError(message, { error: errorText(defect) }))
