import { type RouterHistory, useRouter } from "@tanstack/react-router"
import { type RefObject, useEffect, useState } from "react"
import { isAuthCallbackPath } from "#web/base/app-paths.ts"

/** Nothing can be saved after a sign-out. */
const AUTH_PAGE_PATHS: ReadonlySet<string> = new Set(["/login", "/signup", "/logout"])

/**
 * Holds a navigation to another page until the draft is saved or the returned function is called with whether the user
 * stays. Null while no navigation is held.
 */
export const useDraftLeaveGuard = (dirty: boolean, isReleased: RefObject<boolean>) => {
  const history: RouterHistory = useRouter().history
  const [answer, setAnswer] = useState<((stays: boolean) => void) | null>(null)

  useEffect(() => {
    if (!dirty) return
    // The router's `useBlocker` would be bundled with the first screen.
    return history.block({
      blockerFn: ({ currentLocation, nextLocation: { pathname } }) =>
        !isReleased.current &&
        pathname !== currentLocation.pathname &&
        !AUTH_PAGE_PATHS.has(pathname) &&
        !isAuthCallbackPath(pathname) &&
        new Promise<boolean>((resolve) => setAnswer(() => resolve)).finally(() => setAnswer(null)),
      enableBeforeUnload: false,
    })
  }, [dirty, history, isReleased])

  useEffect(() => {
    if (!dirty) answer?.(false)
  }, [dirty, answer])
  return answer
}
