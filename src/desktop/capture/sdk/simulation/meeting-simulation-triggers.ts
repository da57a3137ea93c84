/*
 * Turns a process signal and a sentinel file into calls of `fire`, and decodes the JSON command
 * for muting. The signal, the file and the log come in as functions, so a test can run the
 * handlers directly.
 */
import { Option, Schema } from "effect"
import type { Unsubscribe } from "../../../common/listener-registry.ts"
import { decodeSimulatedWindow, DEFAULT_SIMULATED_WINDOW, type SimulatedWindow } from "./simulated-window.ts"

const MuteCommandSchema = Schema.fromJsonString(Schema.Struct({ muted: Schema.Boolean }))

/**
 * Null means that there is no valid command. A decoded false passes through `??`, so
 * `{"muted":false}` gives false and not null.
 */
export const decodeMuteCommand = (text: string | null): boolean | null =>
  Option.getOrNull(Schema.decodeUnknownOption(MuteCommandSchema)(text))?.muted ?? null

export interface MeetingSimulationTriggerDeps {
  readonly enabled: boolean
  readonly fire: (window: SimulatedWindow) => void
  readonly onSignal: (handler: () => void) => Unsubscribe
  readonly watchSentinel: (handler: () => void) => Unsubscribe
  readonly readSentinel: () => string | null
  readonly log: (message: string) => void
}

/** Lets a developer start a simulated meeting from a terminal, with a signal or by writing a file. */
export const installMeetingSimulationTriggers = (deps: MeetingSimulationTriggerDeps): Unsubscribe => {
  if (!deps.enabled) return () => {}
  const unsubscribe = deps.onSignal(() => {
    deps.log("[dev-harness] SIGUSR2 → firing synthetic meeting-detected (default window)")
    deps.fire(DEFAULT_SIMULATED_WINDOW)
  })
  const unwatch = deps.watchSentinel(() => {
    // The file is read when the watcher fires. Content that can't be decoded still starts a
    // meeting, in the default window.
    const window = decodeSimulatedWindow(deps.readSentinel()) ?? DEFAULT_SIMULATED_WINDOW
    deps.log(`[dev-harness] sentinel → firing synthetic meeting-detected (window id ${window.id})`)
    deps.fire(window)
  })
  return () => {
    unsubscribe()
    unwatch()
  }
}
