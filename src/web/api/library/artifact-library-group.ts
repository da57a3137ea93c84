import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { readableItems } from "#contract/common/readable-items.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { defaulted, textUpTo, UuidText } from "#contract/common/field-kinds.ts"
import { InvalidArtifactName } from "../artifacts/artifact-errors.ts"
import { EmptyOk } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import {
  AccessPolicy,
  InviteRequest,
  LinkActivity,
  ROSTER_PREFIX_MAX,
  RosterMember,
  SharedAccessMode,
  ShareLink,
  TeamContext,
} from "./entry-access.ts"
import { EntryRefString } from "./entry-ref.ts"
import {
  AttachedEntry,
  EntryAgendaView,
  EntryBody,
  EntryThreadTarget,
  LibraryEntry,
  OpenEntryThread,
  PinnedEntry,
} from "./library-entry.ts"
import {
  EntryNotFound,
  InviteeNotEligible,
  LibraryUnavailable,
  ModeNotAvailable,
  OperationNotAllowed,
  ThreadStartFailed,
} from "./library-errors.ts"
import { LibraryListQuery, LibraryPage, ManagedListQuery, ManagedPage } from "./library-pages.ts"

const params = { ref: EntryRefString }
const error = [EntryNotFound, LibraryUnavailable] as const
const restrictedErrors = [...error, OperationNotAllowed] as const

export class ArtifactLibraryGroup extends HttpApiGroup.make("artifactLibrary")
  .add(
    HttpApiEndpoint.get("listEntries", "/artifact-library/entries", {
      query: LibraryListQuery,
      success: LibraryPage,
      error,
    }),
    HttpApiEndpoint.get("getEntry", "/artifact-library/entries/:ref", { params, success: LibraryEntry, error }),
    HttpApiEndpoint.get("getEntryBody", "/artifact-library/entries/:ref/body", { params, success: EntryBody, error }),
    HttpApiEndpoint.get("getEntryAgenda", "/artifact-library/entries/:ref/agenda", {
      params,
      success: EntryAgendaView,
      error,
    }),
    HttpApiEndpoint.post("recordView", "/artifact-library/entries/:ref/views", {
      params,
      payload: Schema.Struct({ close: defaulted(Schema.Boolean, false) }),
      success: EmptyOk,
      error,
    }),
    HttpApiEndpoint.get("resolveThread", "/artifact-library/entries/:ref/thread", {
      params,
      success: EntryThreadTarget,
      error,
    }),
    HttpApiEndpoint.post("startThread", "/artifact-library/entries/:ref/thread", {
      params,
      success: OpenEntryThread,
      error: [...error, ThreadStartFailed],
    }),
    HttpApiEndpoint.patch("renameEntry", "/artifact-library/entries/:ref", {
      params,
      payload: Schema.Struct({ name: Schema.String }),
      success: EmptyOk,
      error: [...restrictedErrors, InvalidArtifactName],
    }),
    HttpApiEndpoint.delete("deleteEntry", "/artifact-library/entries/:ref", {
      params,
      success: EmptyOk,
      error: restrictedErrors,
    }),
    HttpApiEndpoint.post("duplicateEntry", "/artifact-library/entries/:ref/duplicate", {
      params,
      success: LibraryEntry,
      error: restrictedErrors,
    }),
    HttpApiEndpoint.put("pinEntry", "/artifact-library/pins/:ref", { params, success: EmptyOk, error }),
    HttpApiEndpoint.delete("unpinEntry", "/artifact-library/pins/:ref", { params, success: EmptyOk, error }),
    HttpApiEndpoint.get("listPinned", "/artifact-library/pins", { success: readableItems(PinnedEntry), error }),
    HttpApiEndpoint.get("getEntryAccess", "/artifact-library/entries/:ref/access", {
      params,
      success: AccessPolicy,
      error,
    }),
    HttpApiEndpoint.get("getLinkActivity", "/artifact-library/entries/:ref/link-activity", {
      params,
      success: LinkActivity,
      error: restrictedErrors,
    }),
    HttpApiEndpoint.put("setEntryAccessMode", "/artifact-library/entries/:ref/access", {
      params,
      payload: Schema.Struct({ mode: SharedAccessMode }),
      success: AccessPolicy,
      error: [...restrictedErrors, ModeNotAvailable],
    }),
    HttpApiEndpoint.post("inviteEntryAccess", "/artifact-library/entries/:ref/access/invitees", {
      params,
      payload: InviteRequest,
      success: AccessPolicy,
      error: [...restrictedErrors, InviteeNotEligible],
    }),
    HttpApiEndpoint.delete("revokeEntryAccess", "/artifact-library/entries/:ref/access/invitees/:userId", {
      params: { ...params, userId: UuidText },
      success: AccessPolicy,
      error: restrictedErrors,
    }),
    HttpApiEndpoint.get("getEntryShareLink", "/artifact-library/entries/:ref/share-link", {
      params,
      success: ShareLink,
      error,
    }),
    HttpApiEndpoint.get("listAttachedEntries", "/artifact-library/threads/:threadId/attached", {
      params: { threadId: UuidText },
      success: readableItems(AttachedEntry),
      error,
    }),
    HttpApiEndpoint.get("getTeamContext", "/artifact-library/team-context", { success: TeamContext, error }),
    HttpApiEndpoint.get("searchRoster", "/artifact-library/roster", {
      query: { prefix: textUpTo(ROSTER_PREFIX_MAX) },
      success: Schema.Array(RosterMember),
      error,
    }),
    HttpApiEndpoint.get("listManaged", "/artifact-library/managed", {
      query: ManagedListQuery,
      success: ManagedPage,
      error: restrictedErrors,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
