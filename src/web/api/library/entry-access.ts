import { Schema } from "effect"
import { UuidText } from "#contract/common/field-kinds.ts"
import { UserId } from "#contract/common/identifiers.ts"
import { EntryRef } from "./entry-ref.ts"

const INVITEES_AT_ONCE_MAX = 100
export const ROSTER_PREFIX_MAX = 254

export const SharedAccessMode = Schema.Literals(["invited", "team", "link"])
export type SharedAccessMode = typeof SharedAccessMode.Type

export const AccessSummary = Schema.Literals(["only_you", ...SharedAccessMode.literals])
export type AccessSummary = typeof AccessSummary.Type

export const AccessControl = Schema.Literals(["owner", "admin", "read_only"])
export type AccessControl = typeof AccessControl.Type

const person = { userId: UserId, name: Schema.String, email: Schema.String }

export const Author = Schema.Struct(person)
export type Author = typeof Author.Type

export const Invitee = Schema.Struct({ ...person, invitedAt: Schema.Date })
export type Invitee = typeof Invitee.Type

export const RosterMember = Schema.Struct(person)
export type RosterMember = typeof RosterMember.Type

export const AccessPolicy = Schema.Struct({
  entry: EntryRef,
  mode: SharedAccessMode,
  summary: AccessSummary,
  author: Author,
  invitees: Schema.Array(Invitee),
  updatedAt: Schema.NullOr(Schema.Date),
  updatedBy: Schema.NullOr(UserId),
  control: AccessControl,
})
export type AccessPolicy = typeof AccessPolicy.Type

export const InviteRequest = Schema.Struct({
  userIds: Schema.Array(UuidText).check(Schema.isBetweenLength(1, INVITEES_AT_ONCE_MAX)),
})
export type InviteRequest = typeof InviteRequest.Type

export const ShareLink = Schema.Struct({
  entry: EntryRef,
  token: Schema.String,
  /** A path or an absolute URL: resolve it against the page's own origin. */
  url: Schema.String,
  createdAt: Schema.Date,
})
export type ShareLink = typeof ShareLink.Type

export const LinkActivity = Schema.Struct({ entry: EntryRef, opens: Schema.Finite, readingNow: Schema.Finite })
export type LinkActivity = typeof LinkActivity.Type

export const TeamContext = Schema.Union([
  Schema.Struct({ kind: Schema.Literal("individual") }),
  Schema.Struct({ kind: Schema.Literal("team"), role: Schema.Literals(["member", "admin"]) }),
])
export type TeamContext = typeof TeamContext.Type
