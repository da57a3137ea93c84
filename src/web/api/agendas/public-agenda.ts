import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"

const entry = { text: Schema.String, covered: Schema.Boolean, outcome: NullableText, addedByOrvo: Schema.Boolean }

/** An agenda on a public share page: no ids, and no limits. */
export const PublicAgendaBody = Schema.Struct({
  title: Schema.String,
  topics: Schema.Array(Schema.Struct({ ...entry, items: Schema.Array(Schema.Struct(entry)) })),
})
export type PublicAgendaBody = typeof PublicAgendaBody.Type
