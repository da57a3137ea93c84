/*
 * Defines the shapes in which artifacts travel, and the rule for their names. The detail, the list
 * row and the workspace row are built by spreading shared field sets, so a change to a set reaches
 * each schema that spreads it. A message's card wraps the list row while the artifact is live, and
 * carries its own id, label and deletion time afterwards.
 */
import { Schema } from "effect"
import { NullableText, textUpTo } from "#contract/common/field-kinds.ts"
import { NumberedPage } from "../common/pages.ts"
import { ClientDeclaredSourceType, ContentKind, ContentStatus } from "../content/content-kinds.ts"
import { hasHiddenOrControlCharacters, isDisplayableName } from "../content/display-text.ts"

/**
 * The brand exists for the type checker; at runtime any string decodes as an id.
 */
export const ArtifactId = Schema.String.pipe(Schema.brand("ArtifactId"))
export type ArtifactId = typeof ArtifactId.Type

export const ARTIFACT_NAME_MAX = 500

/**
 * Looks at the characters alone. The length limit is part of `ArtifactName`, so a name of 501
 * letters passes here and fails there.
 */
export const isAcceptableArtifactName = (name: string): boolean => !hasHiddenOrControlCharacters(name)

export const ArtifactName = textUpTo(ARTIFACT_NAME_MAX).check(isDisplayableName)
export type ArtifactName = typeof ArtifactName.Type

const artifact = { id: Schema.String, kind: ContentKind, createdAt: Schema.String }
/**
 * Spread into the detail and the list row, but not into the workspace row, which has no status.
 */
const standing = { threadId: NullableText, workspaceId: NullableText, status: ContentStatus }

export const ArtifactDetail = Schema.Struct({
  ...artifact,
  ...standing,
  mimeType: Schema.String,
  text: Schema.String,
  sourceRef: Schema.Struct({ type: ClientDeclaredSourceType, ref: Schema.String, label: NullableText }),
})
export type ArtifactDetail = typeof ArtifactDetail.Type

/**
 * A source type that this client doesn't know must still decode, or one new type would make a
 * whole row unreadable.
 */
export const ArtifactListItem = Schema.Struct({
  ...artifact,
  ...standing,
  label: NullableText,
  sourceType: ClientDeclaredSourceType,
  sourceId: NullableText,
})
export type ArtifactListItem = typeof ArtifactListItem.Type

export const ArtifactListPage = NumberedPage(ArtifactListItem)
export type ArtifactListPage = typeof ArtifactListPage.Type

/**
 * Names the thread that the artifact came from, with its title, in place of `threadId` and
 * `workspaceId`. Both origin fields can be null.
 */
export const WorkspaceArtifactItem = Schema.Struct({
  ...artifact,
  label: NullableText,
  sourceType: ClientDeclaredSourceType,
  originThreadId: NullableText,
  originThreadTitle: NullableText,
})
export type WorkspaceArtifactItem = typeof WorkspaceArtifactItem.Type

/** The card of an artifact that a message refers to. It stays after the artifact has been deleted. */
export const ArtifactCard = Schema.Union([
  Schema.Struct({ state: Schema.Literal("live"), summary: ArtifactListItem }),
  Schema.Struct({
    state: Schema.Literal("deleted"),
    id: Schema.String,
    label: Schema.String,
    deletedAt: Schema.String,
  }),
])
export type ArtifactCard = typeof ArtifactCard.Type
