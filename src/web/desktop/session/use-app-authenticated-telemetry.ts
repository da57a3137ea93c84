import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Schema } from "effect"
import { use, useEffect } from "react"
import { AuthDiagnosticPayload } from "#contract/session/session-state.ts"
import { currentUserAtom, userOf } from "#web/account/current-user.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { loginProviderFromUserId } from "#web/base/auth/login-method.ts"
import { orvoDesktop } from "#web/base/desktop.ts"
import { pageAtom } from "#web/base/page-atom.ts"

const isDiagnostic = Schema.is(AuthDiagnosticPayload)

const isArmedAtom = pageAtom(() => false)

/** Tracks a sign-in once its user has loaded. A restored session doesn't count. */
export const useAppAuthenticatedTelemetry = (): void => {
  const result = useAtomValue(currentUserAtom)
  const registry = use(RegistryContext)

  useEffect(
    () =>
      orvoDesktop()?.auth.onAuthDiagnostic((value) => {
        if (isDiagnostic(value) && value.stage === "exchange_succeeded") registry.set(isArmedAtom, true)
      }),
    [registry],
  )

  useEffect(() => {
    const user = userOf(result)
    if (!registry.get(isArmedAtom) || !user || result.waiting) return
    registry.set(isArmedAtom, false)
    getAnalytics().trackEvent(DESKTOP_EVENTS.AppAuthenticated, {
      provider: loginProviderFromUserId(user.providerUserId),
    })
  }, [registry, result])
}
