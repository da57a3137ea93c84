import { useAtomValue } from "@effect/atom-react"
import { AsyncResult, Atom } from "effect/reactivity"
import type { UserResult } from "#web/account/current-user.ts"

const GRACE_MS = 5000

/** One timer for the page. It starts with the first reader. */
const isGraceOverAtom = Atom.keepAlive(
  Atom.make((get) => {
    const timer = setTimeout(() => get.setSelf(true), GRACE_MS)
    get.addFinalizer(() => clearTimeout(timer))
    return false
  }),
)

/** True for the first seconds while the user is loading, so that a slow request doesn't show the login page at once. */
export const useUserLoadGrace = (userResult: UserResult): boolean =>
  !useAtomValue(isGraceOverAtom) && AsyncResult.isInitial(userResult)
