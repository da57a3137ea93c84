import { Effect, Schema } from "effect"
import { Atom } from "effect/reactivity"
import { SessionStateSnapshotPayload } from "#contract/session-state.ts"
import { orvoDesktop } from "#web/base/desktop.ts"

const decodeSnapshot = Schema.decodeUnknownEffect(SessionStateSnapshotPayload)

/** What the main process says of the session; nothing outside the desktop app. */
export const desktopSession = Atom.make(
  Effect.gen(function* () {
    const desktop = orvoDesktop()
    if (!desktop) return null
    return yield* decodeSnapshot(yield* Effect.promise(() => desktop.auth.getSessionState()))
  }),
)
