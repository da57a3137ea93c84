import { Schema } from "effect"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

export interface TrackedMergeRun {
  readonly mergeRunId: string
  readonly invitationId?: string | undefined
}

/** Lets the invitation's link find a merge run again while it hasn't ended. */
const stored = storedValue({
  key: "orvo.invitations.mergeRun",
  area: "session",
  schema: Schema.fromJsonString(
    Schema.Struct({ token: Schema.String, mergeRunId: Schema.String, invitationId: Schema.optional(Schema.String) }),
  ),
})

export const storeMergeRun = (token: string, mergeRunId: string, invitationId?: string): void =>
  void stored.write({ token, mergeRunId, invitationId })

export const readMergeRun = (token: string): TrackedMergeRun | null => {
  const run = stored.read()
  return run?.token === token ? { mergeRunId: run.mergeRunId, invitationId: run.invitationId } : null
}

export const clearMergeRun = (): void => void stored.write(null)
