import { useAtomValue } from "@effect/atom-react"
import { Schema } from "effect"
import { useEffect, useRef } from "react"
import { AuthDiagnosticPayload } from "#contract/session/session-state.ts"
import { currentUserAtom, userOf } from "#web/account/current-user.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { loginProviderFromUserId } from "#web/base/auth/login-method.ts"
import { orvoDesktop } from "#web/base/desktop.ts"

const isDiagnostic = Schema.is(AuthDiagnosticPayload)

/** Counts a fresh sign-in once its user is known. A session that was only restored is none. */
export const useAppAuthenticatedTelemetry = (): void => {
  const result = useAtomValue(currentUserAtom)
  const isArmed = useRef(false)

  useEffect(
    () =>
      orvoDesktop()?.auth.onAuthDiagnostic((value) => {
        if (isDiagnostic(value) && value.stage === "exchange_succeeded") isArmed.current = true
      }),
    [],
  )

  useEffect(() => {
    const user = userOf(result)
    if (!isArmed.current || !user || result.waiting) return
    isArmed.current = false
    getAnalytics().trackEvent(DESKTOP_EVENTS.AppAuthenticated, {
      provider: loginProviderFromUserId(user.providerUserId),
    })
  }, [result])
}
