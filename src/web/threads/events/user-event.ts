import { Option, Schema } from "effect"
import { CreatedThread, UserThreadEvent } from "#web/api/threads/thread-events.ts"

export interface ThreadListChange {
  readonly workspaceListChanged: boolean
  readonly created?: CreatedThread
  /** The stream has opened at its first attempt, so nothing was missed but what came since the page loaded. */
  readonly isFirstOpen?: true
}

type DecodedUserEvent =
  | { readonly kind: "threadList"; readonly event: ThreadListChange }
  | { readonly kind: "nav"; readonly event: UserThreadEvent }

const readLeniently = Schema.decodeUnknownOption(
  Schema.fromJsonString(
    Schema.Struct({
      type: Schema.optionalKey(Schema.String),
      workspaceListChanged: Schema.optionalKey(Schema.Boolean),
      created: Schema.optionalKey(CreatedThread),
    }),
  ),
)

const readStrictly = Schema.decodeUnknownOption(Schema.fromJsonString(UserThreadEvent))

/** What can't be read at all counts as a change of the list: better to load it again than to miss something. */
export const decodeUserEvent = (dataText: string): Option.Option<DecodedUserEvent> => {
  const {
    type = "thread_list_changed",
    workspaceListChanged = false,
    created,
  } = Option.getOrUndefined(readLeniently(dataText)) ?? {}
  return type === "thread_list_changed"
    ? Option.some({ kind: "threadList", event: { workspaceListChanged, ...(created && { created }) } })
    : Option.map(readStrictly(dataText), (event) => ({ kind: "nav", event }))
}
