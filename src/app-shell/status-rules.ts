import { AsyncResult } from "effect/reactivity"
import type { SessionStateSnapshotPayload } from "#contract/session-state.ts"

export interface Status {
  readonly mood: "good" | "waiting" | "bad"
  readonly text: string
}

export const desktopStatus = (session: AsyncResult.AsyncResult<SessionStateSnapshotPayload | null, unknown>): Status =>
  AsyncResult.match(session, {
    onInitial: () => ({ mood: "waiting", text: "Checking…" }),
    onFailure: () => ({ mood: "bad", text: "Doesn't answer" }),
    onSuccess: ({ value }) => {
      if (value === null) return { mood: "waiting", text: "Not here, this is a browser" }
      return { mood: "good", text: value.status === "authenticated" ? "Signed in" : "Signed out" }
    },
  })

export const serverStatus = (health: AsyncResult.AsyncResult<"ok", unknown>): Status =>
  AsyncResult.match(health, {
    onInitial: () => ({ mood: "waiting", text: "Connecting…" }),
    onFailure: () => ({ mood: "bad", text: "Can't be reached" }),
    onSuccess: () => ({ mood: "good", text: "Connected" }),
  })
