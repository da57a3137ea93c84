import { useAtomSet } from "@effect/atom-react"
import { Record, Result } from "effect"
import { useEffect } from "react"
import { decodePayload, parseErrorShape } from "#contract/common/parse-error-shape.ts"
import { AuthDiagnosticPayload, type AuthDiagnosticStage } from "#contract/session/session-state.ts"
import { authErrorAtom } from "#web/account/auth-actions.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { orvoDesktop } from "#web/base/desktop.ts"

export const AUTH_DIAGNOSTIC_ERROR_COPY: Partial<Record<AuthDiagnosticStage, string>> = {
  browser_open_failed:
    "We couldn't open your browser to sign in. Try again, or contact your IT team if the problem continues.",
  callback_rejected: "Your sign-in session expired or didn't match. Please try signing in again.",
  exchange_failed:
    "We couldn't finish signing you in. Try again — if it keeps happening, your company's network or security software may be blocking Orvo.",
}

/** Each analytics property, with the field that fills it. */
type Properties = Readonly<Record<string, keyof AuthDiagnosticPayload>>

const REASON = { reason: "reason" } as const
const FAILED_REQUEST = {
  ...REASON,
  elapsed_ms: "elapsedMs",
  cause: "cause",
  error_code: "errorCode",
  http_status: "httpStatus",
} as const

const STAGE_EVENTS: Readonly<Record<AuthDiagnosticStage, readonly [name: string, properties?: Properties]>> = {
  browser_open_failed: ["auth.desktop.browser.open_failed", REASON],
  callback_received: ["auth.desktop.callback.received"],
  callback_rejected: ["auth.desktop.callback.rejected", REASON],
  exchange_failed: ["auth.desktop.exchange.failed", { ...FAILED_REQUEST, provider: "provider" }],
  exchange_succeeded: ["auth.desktop.exchange.succeeded", { elapsed_ms: "elapsedMs", provider: "provider" }],
  refresh_failed: ["auth.desktop.refresh.failed", FAILED_REQUEST],
  token_persist_failed: ["auth.desktop.token_persist.failed", REASON],
  session_restore_failed: ["auth.desktop.session_restore.failed", REASON],
}

const track = (diagnostic: AuthDiagnosticPayload): void => {
  const { stage } = diagnostic
  const [name, properties] = STAGE_EVENTS[stage]
  getAnalytics().trackEvent(name, properties && Record.map(properties, (field) => diagnostic[field] ?? null))
  // A user who can't sign in may quit before the next batch is sent.
  if (stage !== "exchange_succeeded" && stage !== "callback_received") getAnalytics().flush()
}

/** Null clears the error that is shown; undefined leaves it. */
const errorAfter = ({ stage, reason }: AuthDiagnosticPayload): string | null | undefined => {
  if (stage === "exchange_succeeded") return null
  // The browser tab has replayed its callback link after the sign-in had succeeded.
  if (stage === "callback_rejected" && reason === "replay_after_authenticated") return undefined
  return AUTH_DIAGNOSTIC_ERROR_COPY[stage]
}

const decode = decodePayload(AuthDiagnosticPayload)

export const useAuthDiagnosticsRelay = (): void => {
  const setAuthError = useAtomSet(authErrorAtom)
  useEffect(
    () =>
      orvoDesktop()?.auth.onAuthDiagnostic((value) =>
        Result.match(decode(value), {
          onFailure: (error) =>
            console.warn("Ignoring malformed AuthDiagnostic payload", { issues: parseErrorShape(error) }),
          onSuccess: (diagnostic) => {
            track(diagnostic)
            const error = errorAfter(diagnostic)
            if (error !== undefined) setAuthError(error)
          },
        }),
      ),
    [setAuthError],
  )
}
