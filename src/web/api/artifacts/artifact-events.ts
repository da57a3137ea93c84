/*
 * Describes the event that tells a subscriber which library entry changed and in what way. The
 * entry is a union told apart by `type`: an artifact or an agenda has an id, while a call artifact
 * is identified by its call and kind together.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { CallArtifactKind } from "../library/entry-ref.ts"

export const ArtifactChange = Schema.Literals(["created", "renamed", "deleted", "updated", "access_changed"])
export type ArtifactChange = typeof ArtifactChange.Type

/**
 * The workspace, thread and artifact ids can each be absent or null, so a reader has to handle
 * both.
 */
export const ArtifactChangedEvent = Schema.TaggedStruct("artifact_changed", {
  entry: Schema.Union([
    Schema.Struct({ type: Schema.Literal("artifact"), id: Schema.String }),
    Schema.Struct({ type: Schema.Literal("call_artifact"), callId: Schema.String, kind: CallArtifactKind }),
    Schema.Struct({ type: Schema.Literal("agenda"), id: Schema.String }),
  ]),
  change: ArtifactChange,
  workspaceId: Schema.optionalKey(NullableText),
  threadId: Schema.optionalKey(NullableText),
  artifactId: Schema.optionalKey(NullableText),
})
export type ArtifactChangedEvent = typeof ArtifactChangedEvent.Type
