import { Schema } from "effect"
import { textUpTo } from "../common/field-kinds.ts"

/** An assist is a moment at which the app offered help with a call. */
export const AssistType = Schema.Literals(["adhoc_call", "meeting_reminder"])
export type AssistType = typeof AssistType.Type

/** "succeeded": the recording that it led to still ran five minutes later. */
export const AssistEventKind = Schema.Literals(["attempted", "succeeded"])
export type AssistEventKind = typeof AssistEventKind.Type

export const AssistSurface = Schema.Literal("call_card")
export type AssistSurface = typeof AssistSurface.Type

/** A version 7 UUID. */
export const AssistId = Schema.String.pipe(Schema.brand("AssistId"))
export type AssistId = typeof AssistId.Type

export const AssistEvent = Schema.Struct({
  assistId: textUpTo(64),
  assistType: AssistType,
  kind: AssistEventKind,
  surface: Schema.optionalKey(AssistSurface),
})
export type AssistEvent = typeof AssistEvent.Type
