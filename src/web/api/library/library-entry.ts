/*
 * Defines the records that describe a library entry to one viewer: its row in a list, its body,
 * its agenda and the thread about it. `LibraryEntry` is the core record, and `PinnedEntry` and the
 * open form of `AttachedEntry` contain it, so a field added there reaches both. Records with
 * several forms carry a literal field (`form`, `kind` or `state`) that must be checked before the
 * other fields are read.
 */
import { Schema } from "effect"
import { ThreadId } from "#contract/common/identifiers.ts"
import { MeetingAgenda, SharedMeetingAgenda } from "../agendas/meeting-agenda.ts"
import {
  ClientDeclaredSourceType,
  ContentKind,
  ContentMimeType,
  ContentRecordUuid,
  ContentStatus,
} from "../content/content-kinds.ts"
import { AccessSummary } from "./entry-access.ts"
import { EntryRef } from "./entry-ref.ts"
import { LIBRARY_DISPLAY_TYPES } from "./library-filters.ts"

/**
 * A type added to `LIBRARY_DISPLAY_TYPES` is accepted here at once, and also by the text form of
 * `PublicPage`, which takes each literal except "agenda".
 */
export const LibraryDisplayType = Schema.Literals(LIBRARY_DISPLAY_TYPES)
export type LibraryDisplayType = typeof LibraryDisplayType.Type

export const EntryLastAction = Schema.Literals(["viewed", "edited", "created", "shared"])
export type EntryLastAction = typeof EntryLastAction.Type

export const EntryOpenSurface = Schema.Literals(["row", "pin", "link", "toast"])
export type EntryOpenSurface = typeof EntryOpenSurface.Type

/**
 * `originThreadId` is null if there is no such thread. The key itself is required, so an answer
 * that leaves it out fails to decode.
 */
export const LibraryEntry = Schema.Struct({
  ref: EntryRef,
  displayType: LibraryDisplayType,
  name: Schema.String,
  ownedByViewer: Schema.Boolean,
  sharedWithViewer: Schema.Boolean,
  access: AccessSummary,
  pinned: Schema.Boolean,
  lastAction: EntryLastAction,
  lastActionAt: Schema.Date,
  originThreadId: Schema.NullOr(ThreadId),
})
export type LibraryEntry = typeof LibraryEntry.Type

export const PinnedEntry = Schema.Struct({ entry: LibraryEntry, pinnedAt: Schema.Date })
export type PinnedEntry = typeof PinnedEntry.Type

/**
 * `text` is required whatever the `status` is.
 */
export const EntryBody = Schema.Struct({
  kind: ContentKind,
  mimeType: ContentMimeType,
  sourceType: ClientDeclaredSourceType,
  status: ContentStatus,
  text: Schema.String,
  lastChangedAt: Schema.Date,
})
export type EntryBody = typeof EntryBody.Type

export const EntryAgendaView = Schema.Union([
  Schema.Struct({ form: Schema.Literal("owner"), agenda: MeetingAgenda }),
  Schema.Struct({ form: Schema.Literal("shared"), agenda: SharedMeetingAgenda }),
])
export type EntryAgendaView = typeof EntryAgendaView.Type

/**
 * `threadId` can be read only after `kind` is checked, because the "start" form of
 * `EntryThreadTarget` has no other field.
 */
export const OpenEntryThread = Schema.Struct({
  kind: Schema.Literal("open"),
  threadId: ThreadId,
  artifactId: Schema.NullOr(ContentRecordUuid),
})
export type OpenEntryThread = typeof OpenEntryThread.Type

/** The viewer's thread about an entry, or "start" if there is none yet. */
export const EntryThreadTarget = Schema.Union([OpenEntryThread, Schema.Struct({ kind: Schema.Literal("start") })])
export type EntryThreadTarget = typeof EntryThreadTarget.Type

/**
 * A removed attachment has neither entry nor record id. `attachedAt` is in both forms, so
 * attachments can be sorted by it without checking `state`.
 */
export const AttachedEntry = Schema.Union([
  Schema.Struct({
    state: Schema.Literal("open"),
    entry: LibraryEntry,
    recordId: Schema.NullOr(ContentRecordUuid),
    attachedAt: Schema.Date,
  }),
  Schema.Struct({ state: Schema.Literal("removed"), attachedAt: Schema.Date }),
])
export type AttachedEntry = typeof AttachedEntry.Type
