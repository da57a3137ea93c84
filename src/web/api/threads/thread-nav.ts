import { Schema } from "effect"
import { readableItems } from "#contract/common/readable-items.ts"
import { isoDateTime, NullableText, nullWhenAbsent, UuidText } from "#contract/common/field-kinds.ts"
import { wholeNumberBetween } from "../common/fields.ts"
import { asCursorText } from "../common/pages.ts"

export const THREAD_NAV_LIMIT_MAX = 100

const row = {
  id: Schema.String,
  title: Schema.String,
  unread: Schema.Boolean,
  workspaceId: nullWhenAbsent(Schema.String),
}

export const NavPinnedThread = Schema.Struct({ kind: Schema.Literal("thread"), ...row, pinnedAt: Schema.String })
export type NavPinnedThread = typeof NavPinnedThread.Type

export const NavRecentThread = Schema.Struct({ ...row, lastMessageAt: Schema.String })
export type NavRecentThread = typeof NavRecentThread.Type

export const ThreadNav = Schema.Struct({
  pinned: readableItems(NavPinnedThread),
  recents: readableItems(NavRecentThread),
  nextCursor: NullableText,
})
export type ThreadNav = typeof ThreadNav.Type

export const ThreadReadState = Schema.Struct({ lastReadAt: Schema.String, unread: Schema.Boolean })
export type ThreadReadState = typeof ThreadReadState.Type

/**
 * The cursor of the list of threads in the sidebar. A client never creates one: it decodes `nextCursor` and sends the
 * value back, which encodes to the same text. An invalid one ends the paging.
 */
export const ThreadReadStateJson = asCursorText(
  Schema.Struct({ unread: Schema.Boolean, lastMessageAt: Schema.DateFromString, id: UuidText }),
)
export type ThreadReadStateJson = typeof ThreadReadStateJson.Type

export const ThreadNavParams = Schema.Struct({
  limit: Schema.optional(wholeNumberBetween(1, THREAD_NAV_LIMIT_MAX)),
  cursor: Schema.optional(ThreadReadStateJson),
})
export type ThreadNavParams = typeof ThreadNavParams.Type

export const MarkReadRequest = Schema.Struct({ upTo: Schema.optionalKey(Schema.String.check(isoDateTime("upTo"))) })
export type MarkReadRequest = typeof MarkReadRequest.Type
