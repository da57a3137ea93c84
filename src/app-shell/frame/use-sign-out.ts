import { useAtomSet } from "@effect/atom-react"
import { useCallback } from "react"
import { logoutAtom } from "#web/account/auth-actions.ts"

const PENDING_WRITES_WAIT_MS = 3000

/** Deletions that still wait for an undo need the session, so they go first. A silent backend delays it only so long. */
export const useSignOut = (sendPending: () => Promise<unknown>): (() => void) => {
  const logout = useAtomSet(logoutAtom)
  return useCallback(() => {
    const timeUp = new Promise((resolve) => setTimeout(resolve, PENDING_WRITES_WAIT_MS))
    void Promise.race([Promise.allSettled([sendPending()]), timeUp]).then(() => logout())
  }, [sendPending, logout])
}
