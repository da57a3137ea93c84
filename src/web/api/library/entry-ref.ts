import { Effect, Result, Schema, SchemaGetter, SchemaIssue } from "effect"
import { AgendaId } from "../agendas/agenda-id.ts"
import { FilledText } from "../common/fields.ts"
import { ContentRecordUuid } from "../content/content-kinds.ts"

export const CallArtifactKind = Schema.Literals(["transcript", "summary"])
export type CallArtifactKind = typeof CallArtifactKind.Type

/**
 * Identifies an entry of the library. A call's transcript and summary are identified by the call, whichever records
 * contain them.
 */
export const EntryRef = Schema.Union([
  Schema.Struct({ type: Schema.Literal("artifact"), id: ContentRecordUuid }),
  Schema.Struct({ type: Schema.Literal("call_artifact"), callId: FilledText, kind: CallArtifactKind }),
  Schema.Struct({ type: Schema.Literal("agenda"), id: AgendaId }),
])
export type EntryRef = typeof EntryRef.Type

export const isNonArtifactEntryRef = (ref: EntryRef): ref is Exclude<EntryRef, { type: "artifact" }> =>
  ref.type !== "artifact"

export const callArtifactKindFor = (contentKind: string): CallArtifactKind | undefined => {
  if (contentKind === "transcript") return "transcript"
  return contentKind === "document" ? "summary" : undefined
}

type UncheckedRef = typeof EntryRef.Encoded

export const entryRefText = (ref: UncheckedRef): string =>
  ref.type === "call_artifact" ? `${ref.type}:${ref.kind}:${ref.callId}` : `${ref.type}:${ref.id}`

/** Only the first colons are separators: a call's id can contain colons too. */
const readEntryRef = (text: string): Result.Result<UncheckedRef, string> => {
  const [type, ...rest] = text.split(":")
  if (rest.length === 0) return Result.fail("missing type prefix")
  if (type === "artifact" || type === "agenda") return Result.succeed({ type, id: rest.join(":") })
  if (type !== "call_artifact") return Result.fail("unknown type prefix")
  const [kind, ...callId] = rest
  if (callId.length === 0) return Result.fail("missing call artifact kind")
  if (!Schema.is(CallArtifactKind)(kind)) return Result.fail("unknown call artifact kind")
  return Result.succeed({ type, kind, callId: callId.join(":") })
}

/** A reference as text, for paths, routes and cursors. It decodes to the record. */
export const EntryRefString = Schema.String.pipe(
  Schema.decodeTo(EntryRef, {
    decode: SchemaGetter.transformEffect((text) =>
      Effect.fromResult(readEntryRef(text)).pipe(
        Effect.mapError((reason) => new SchemaIssue.InvalidValue({ message: `Invalid entry reference: ${reason}` })),
      ),
    ),
    encode: SchemaGetter.transform(entryRefText),
  }),
)
