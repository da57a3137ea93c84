import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup, HttpApiSchema } from "effect/http-api"
import { API_V1_PREFIX, Authorization } from "./authorization.ts"
import { envelopedEventStream } from "./event-stream.ts"

export const ThreadId = Schema.String.check(Schema.isUUID()).pipe(Schema.brand("ThreadId"))
export type ThreadId = typeof ThreadId.Type

const row = { id: ThreadId, title: Schema.String, unread: Schema.Boolean, workspaceId: Schema.NullOr(Schema.String) }

export const ThreadNav = Schema.Struct({
  pinned: Schema.Array(Schema.Struct({ kind: Schema.Literal("thread"), ...row, pinnedAt: Schema.String })),
  recents: Schema.Array(Schema.Struct({ ...row, lastMessageAt: Schema.String })),
  nextCursor: Schema.NullOr(Schema.String),
})
export type ThreadNav = typeof ThreadNav.Type

export class ThreadNotFound extends Schema.TaggedError<ThreadNotFound>()(
  "ThreadNotFound",
  { message: Schema.String },
  { httpApiStatus: 404 },
) {}

const onThread = { params: { id: ThreadId } }

export class ThreadNavGroup extends HttpApiGroup.make("threadNav")
  .add(
    HttpApiEndpoint.get("getThreadNav", "/threads/nav", { success: ThreadNav }),
    HttpApiEndpoint.put("pinThread", "/threads/:id/pin", {
      ...onThread,
      success: HttpApiSchema.NoContent,
      error: ThreadNotFound,
    }),
    HttpApiEndpoint.delete("unpinThread", "/threads/:id/pin", { ...onThread, success: HttpApiSchema.NoContent }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}

export const UserThreadEvent = Schema.Union([
  Schema.Struct({ type: Schema.Literal("pins_changed") }),
  Schema.Struct({ type: Schema.Literal("thread_titled"), threadId: ThreadId, title: Schema.String }),
])
export type UserThreadEvent = typeof UserThreadEvent.Type

export class ThreadsGroup extends HttpApiGroup.make("threads")
  .add(
    HttpApiEndpoint.get("subscribeUserThreadEvents", "/threads/user-events", {
      success: envelopedEventStream(UserThreadEvent),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
