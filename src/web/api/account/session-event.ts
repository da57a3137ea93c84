import { Schema } from "effect"
import { SessionEvent } from "#contract/session/session-event.ts"

/** The session events by the kind of subject that they concern. None concerns a whole organisation yet. */
export const sessionEventRegistry = { user: SessionEvent, organization: Schema.Never } as const
