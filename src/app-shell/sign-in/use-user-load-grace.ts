import { useAtomValue } from "@effect/atom-react"
import { AsyncResult, Atom } from "effect/reactivity"
import type { UserResult } from "#web/account/current-user.ts"

const GRACE_MS = 5000

/** One timer for the page, from its first reader on. */
const isGraceOverAtom = Atom.keepAlive(
  Atom.make((get) => {
    const timer = setTimeout(() => get.setSelf(true), GRACE_MS)
    get.addFinalizer(() => clearTimeout(timer))
    return false
  }),
)

/** For a while a slow read of the user isn't taken for a signed-out one; then the login page shows anyway. */
export const useUserLoadGrace = (userResult: UserResult): boolean =>
  !useAtomValue(isGraceOverAtom) && AsyncResult.isInitial(userResult)
