import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import { useBeforeSignOut } from "#web/account/before-sign-out.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { deleteEndedSessions } from "./practice-call-source.ts"

const deletionAtom = Atom.make(Effect.promise(deleteEndedSessions))

/** Repeats the deletion of practice calls that has failed, also after a restart. */
export const PracticeDeletions = (): null => {
  useQuery(deletionAtom, { pollMs: 60_000, quiet: true })
  useBeforeSignOut(deleteEndedSessions)
  return null
}
