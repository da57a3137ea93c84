import { type ShouldBlockFn, useBlocker } from "@tanstack/react-router"
import { useCallback, useEffect, useRef } from "react"
import { AUTH_PAGE_PATHS } from "#web/account/auth-page-paths.ts"
import { isAuthCallbackPath } from "#web/base/app-paths.ts"

/** Holds every navigation to another path while the draft is dirty. */
export const useDraftLeaveGuard = (dirty: boolean) => {
  const isReleased = useRef(false)
  const shouldBlockFn = useCallback<ShouldBlockFn>(
    ({ current, next: { pathname } }) =>
      !isReleased.current &&
      pathname !== current.pathname &&
      !AUTH_PAGE_PATHS.has(pathname) &&
      !isAuthCallbackPath(pathname),
    [],
  )
  const { proceed, reset, status } = useBlocker({
    shouldBlockFn,
    disabled: !dirty,
    withResolver: true,
    enableBeforeUnload: false,
  })

  // A save that succeeds leaves nothing to ask about.
  useEffect(() => {
    if (!dirty) proceed?.()
  }, [dirty, proceed])

  return {
    blocked: status === "blocked",
    stay: (): void => reset?.(),
    leave: (): void => proceed?.(),
    /** Turns the guard off for good. */
    release: (): void => void (isReleased.current = true),
  }
}
