/*
 * Declares the events about a user's session and the authorised endpoint that streams them, with
 * the union serving as both the wire schema and the TypeScript type.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX, Authorization, OrganizationId, UserId } from "./authorization.ts"
import { taggedEventStream } from "./event-stream.ts"

/**
 * Part of each variant, so a field added here becomes required in all events. The time is checked
 * only for being a string.
 */
const common = { userId: UserId, emittedAt: Schema.String }

/** What happened to the signed-in user's session, wherever it happened. */
export const SessionEvent = Schema.TaggedUnion({
  signed_out: common,
  organization_changed: { ...common, organizationId: OrganizationId },
  context_changed: { ...common, workspaceId: Schema.String },
  tool_policy_changed: common,
  calendar_changed: { ...common, timestamp: Schema.String },
})
export type SessionEvent = typeof SessionEvent.Type

export class SessionEventsGroup extends HttpApiGroup.make("sessionEvents")
  .add(
    HttpApiEndpoint.get("streamSessionEvents", "/session-events/stream", { success: taggedEventStream(SessionEvent) }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
