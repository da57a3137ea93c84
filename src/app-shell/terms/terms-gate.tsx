import { useRouter } from "@tanstack/react-router"
import { type ReactNode, useEffect } from "react"
import { useTermsStatus } from "#web/account/terms.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { holdCallback } from "../root/held-callback.ts"
import { WaitingScreen } from "../root/waiting-screen.tsx"

/** If the status can't be loaded, the terms count as not accepted: accepting them then asks the backend again. */
export const TermsGate = ({ children }: { readonly children: ReactNode }) => {
  const { accepted, isLoading } = useTermsStatus()
  const router = useRouter()
  const mustAccept = !isLoading && !accepted

  useEffect(() => {
    const returnTo = router.latestLocation.pathname
    if (!mustAccept || returnTo === "/terms") return
    holdCallback(router.latestLocation)
    logRejection(router.navigate({ to: "/terms", search: { returnTo }, replace: true }))
  }, [mustAccept, router])

  if (isLoading) return <WaitingScreen label="Loading" />
  return accepted ? children : null
}
