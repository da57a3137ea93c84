import { RegistryContext } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { useContext, useEffect, useRef, useState } from "react"
import { Spinner } from "#design-system/status/spinner.tsx"
import { authErrorAtom } from "#web/account/auth-actions.ts"
import { reloadCurrentUser } from "#web/account/current-user.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useEnterApp } from "../use-enter-app.ts"
import { type CallbackOutcome, makeAuthCallback } from "./auth-callback.ts"

const finishSignIn = makeAuthCallback()

export const useAuthCallback = (): { readonly processing: boolean } => {
  const [processing, setProcessing] = useState(true)
  const registry = useContext(RegistryContext)
  const navigate = useNavigate()
  const enterApp = useEnterApp()
  const hasStarted = useRef(false)

  useEffect(() => {
    if (hasStarted.current) return
    hasStarted.current = true
    const follow = (outcome: CallbackOutcome) => {
      setProcessing(outcome.next === "leaving")
      if (outcome.next === "app") enterApp(outcome.path)
      if (outcome.next !== "login") return
      if (outcome.error !== null) registry.set(authErrorAtom, outcome.error)
      logRejection(navigate({ to: outcome.path, search: outcome.query, replace: true }))
    }
    const { pathname, search } = window.location
    finishSignIn({ pathname, search, reloadUser: () => reloadCurrentUser(registry) }).then(follow, (error: unknown) => {
      setProcessing(false)
      console.error("Auth callback program failed", error)
    })
  }, [registry, navigate, enterApp])

  return { processing }
}

export const AuthCallbackPage = () =>
  useAuthCallback().processing && (
    <main className="grid h-dvh place-content-center justify-items-center gap-4">
      <Spinner size="lg" />
      <output className="type-body text-muted-foreground">Completing sign in…</output>
    </main>
  )
