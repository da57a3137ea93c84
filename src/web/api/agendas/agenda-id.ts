import { Schema } from "effect"
import { UuidText } from "#contract/common/field-kinds.ts"

export const AgendaId = UuidText.pipe(Schema.brand("AgendaId"))
export type AgendaId = typeof AgendaId.Type
