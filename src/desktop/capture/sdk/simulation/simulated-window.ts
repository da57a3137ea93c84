/*
 * Decodes the window of a simulated meeting from JSON text, and gives null for text that doesn't
 * fit, so that the caller picks the fallback.
 */
import { Option, Schema } from "effect"

const SimulatedWindowSchema = Schema.Struct({
  id: Schema.String,
  title: Schema.optionalKey(Schema.String),
  url: Schema.optionalKey(Schema.String),
  platform: Schema.optionalKey(Schema.String),
})
export type SimulatedWindow = typeof SimulatedWindowSchema.Type

export const DEFAULT_SIMULATED_WINDOW: SimulatedWindow = { id: "sim-window-1", title: "Sim Standup", platform: "zoom" }

/**
 * Accepts the bare window, `{"id":"w3"}`, or the same object under `window`.
 */
const SentinelPayloadSchema = Schema.fromJsonString(
  Schema.Union([SimulatedWindowSchema, Schema.Struct({ window: SimulatedWindowSchema })]),
)

export const decodeSimulatedWindow = (text: string | null): SimulatedWindow | null => {
  const payload = Option.getOrNull(Schema.decodeUnknownOption(SentinelPayloadSchema)(text))
  return payload && "window" in payload ? payload.window : payload
}
