import { Schema } from "effect"
import { textUpTo } from "#contract/common/field-kinds.ts"
import { PublicAgendaBody } from "../agendas/public-agenda.ts"
import { base64UrlTextUpTo } from "../common/fields.ts"
import { EntryRef } from "./entry-ref.ts"
import { LibraryDisplayType } from "./library-entry.ts"

export const SHARE_TOKEN_MAX = 43
export const READING_MARKER_BYTES = 16
/** The length of a marker in base64url without padding. */
export const READING_MARKER_MAX = Math.ceil((READING_MARKER_BYTES * 4) / 3)

export const ShareToken = textUpTo(SHARE_TOKEN_MAX)
export type ShareToken = typeof ShareToken.Type

/** Generated at random once per page load, so that readers can be counted without being identified. */
export const ReadingMarker = base64UrlTextUpTo(READING_MARKER_MAX)
export type ReadingMarker = typeof ReadingMarker.Type

const page = { name: Schema.String, invitation: Schema.Boolean }

export const PublicPage = Schema.Union([
  Schema.Struct({ ...page, displayType: Schema.Literal("agenda"), body: PublicAgendaBody }),
  Schema.Struct({
    ...page,
    displayType: Schema.Literals(LibraryDisplayType.literals.filter((type) => type !== "agenda")),
    body: Schema.String,
  }),
])
export type PublicPage = typeof PublicPage.Type

/** `fullView` means that the visitor may open the entry itself. */
export const ShareOpenResult = Schema.Union([
  Schema.Struct({ fullView: EntryRef }),
  Schema.Struct({ publicPage: PublicPage }),
])
export type ShareOpenResult = typeof ShareOpenResult.Type
