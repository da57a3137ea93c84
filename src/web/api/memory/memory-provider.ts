import { Schema } from "effect"

export const MemoryAvailability = Schema.Literals(["available", "unavailable", "checking"])
export type MemoryAvailability = typeof MemoryAvailability.Type

/** The service that keeps the assistant's long-term memory. */
export const MemoryProviderStatus = Schema.Struct({ provider: Schema.String, availability: MemoryAvailability })
export type MemoryProviderStatus = typeof MemoryProviderStatus.Type
