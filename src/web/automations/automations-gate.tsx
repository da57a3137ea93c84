import { useNavigate } from "@tanstack/react-router"
import { type ReactNode, useEffect } from "react"
import { useFlagsSettled } from "#web/base/flags/use-feature-flag.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useAutomationsEnabled } from "./automations-switch.ts"
import { LoadingBlock } from "./load-states.tsx"

/** Waits for the flags, and sends a user who doesn't have automations to Home. */
export const AutomationsGate = ({ children }: { readonly children: ReactNode }) => {
  const isSettled = useFlagsSettled()
  const isEnabled = useAutomationsEnabled()
  const navigate = useNavigate()
  const isRefused = isSettled && !isEnabled
  useEffect(() => {
    if (isRefused) logRejection(navigate({ to: "/home", replace: true }), "Automations gate redirect")
  }, [isRefused, navigate])

  if (!isSettled) return <LoadingBlock className="min-h-[80dvh]" />
  return isEnabled ? children : null
}
