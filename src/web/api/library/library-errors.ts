/*
 * Declares the library's tagged errors, each tied to an HTTP status. Some fix their message in the
 * schema with `Schema.tag`, and the others are built by `apiError` from a name and a status.
 */
import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

/** The same message for a missing entry and for one that the caller can't access, so that the error reveals nothing. */
const notFound = Schema.tag("Entry not found.")

/**
 * `Schema.tag` fills in the message at construction, so code that raises this doesn't pass one.
 */
export class EntryNotFound extends Schema.TaggedError<EntryNotFound>()(
  "EntryNotFound",
  { message: notFound },
  { httpApiStatus: 404 },
) {}

/**
 * Unlike the message, `invitation` has no default, so code that raises this must supply it.
 */
export class ShareLinkNotFound extends Schema.TaggedError<ShareLinkNotFound>()(
  "ShareLinkNotFound",
  { message: notFound, invitation: Schema.Boolean },
  { httpApiStatus: 404 },
) {}

export class OperationNotAllowed extends apiError<OperationNotAllowed>()("OperationNotAllowed", 403) {}

export class InviteeNotEligible extends apiError<InviteeNotEligible>()("InviteeNotEligible", 400) {}

export class ModeNotAvailable extends apiError<ModeNotAvailable>()("ModeNotAvailable", 400) {}

/**
 * The message is a literal, so a client that was built with other wording can't decode this error.
 * Change the text on both sides together.
 */
export class LibraryUnavailable extends Schema.TaggedError<LibraryUnavailable>()(
  "LibraryUnavailable",
  { message: Schema.tag("The artifact library is unavailable.") },
  { httpApiStatus: 503 },
) {}

export class ThreadStartFailed extends Schema.TaggedError<ThreadStartFailed>()(
  "ThreadStartFailed",
  { message: Schema.tag("Couldn't start the thread.") },
  { httpApiStatus: 500 },
) {}

export class ShareLinkRateLimited extends Schema.TaggedError<ShareLinkRateLimited>()(
  "ShareLinkRateLimited",
  { message: Schema.tag("Too many requests.") },
  { httpApiStatus: 429 },
) {}
