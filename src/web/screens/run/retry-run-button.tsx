import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import { useRerunAutomationRun } from "#web/automations/client/automation-mutations.ts"

/** Key it by the run's attempt: after a retry that was taken it stays disabled. */
export const RetryRunButton = ({ run }: { readonly run: AutomationRun }) => {
  const rerun = useRerunAutomationRun()
  const { showToast } = useGlobalToast()
  const [isSent, setSent] = useState(false)
  const retry = async () => {
    setSent(true)
    const { ok } = await rerun(run)
    if (ok) return
    setSent(false)
    showToast({ variant: "error", title: "Couldn't retry this run" })
  }
  return (
    <Button variant="secondary" size="sm" disabled={isSent} onClick={() => void retry()}>
      <Icon icon="ph:arrow-clockwise" />
      Retry
    </Button>
  )
}
