import { useAtomValue } from "@effect/atom-react"
import { useLocation, useRouter } from "@tanstack/react-router"
import { type ReactNode, useEffect, useRef } from "react"
import { isSigningOutAtom } from "#web/account/auth-actions.ts"
import { currentUserAtom, isOutOfReach, userOf } from "#web/account/current-user.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { holdCallback } from "../root/held-callback.ts"
import { WaitingScreen } from "../root/waiting-screen.tsx"
import { OutOfReachScreen } from "./out-of-reach-screen.tsx"
import { markSignedInBefore } from "./sign-in-memory.ts"

export const AuthenticatingScreen = () => <WaitingScreen label="Authenticating" />

/**
 * Redirects a signed-out visitor to the login page, once. The current path is passed on for after the sign-in, except
 * after a deliberate sign-out.
 */
const useLoginGate = () => {
  const result = useAtomValue(currentUserAtom)
  const user = userOf(result)
  const isLoading = result.waiting
  const isCutOff = isOutOfReach(result)
  const isSigningOut = useAtomValue(isSigningOutAtom)
  const path = useLocation({ select: ({ pathname }) => pathname })
  const router = useRouter()
  const hasRedirected = useRef(false)

  useEffect(() => {
    if (user) {
      hasRedirected.current = false
      markSignedInBefore()
    } else if (!isLoading && !isCutOff && path !== "/login" && !hasRedirected.current) {
      hasRedirected.current = true
      const returnTo = path === "/" || isSigningOut ? undefined : acceptedReturnPath(path)
      if (returnTo) holdCallback(router.latestLocation)
      logRejection(router.navigate({ to: "/login", search: { returnTo }, replace: true }))
    }
  }, [user, isLoading, isCutOff, isSigningOut, path, router])

  return { user, isCutOff }
}

interface Props {
  readonly children: ReactNode
  readonly fallbackWrapper?: (waitingScreen: ReactNode) => ReactNode
}

/**
 * The children stay mounted while the user is reloaded: that happens on every return to the tab, and must not lose
 * typed text.
 */
export const RequireAuth = ({ children, fallbackWrapper }: Props) => {
  const { isCutOff, user } = useLoginGate()
  if (user) return children
  const screen = isCutOff ? <OutOfReachScreen /> : <AuthenticatingScreen />
  return fallbackWrapper ? fallbackWrapper(screen) : screen
}
