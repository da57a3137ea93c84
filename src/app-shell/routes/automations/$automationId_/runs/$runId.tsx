import { createFileRoute } from "@tanstack/react-router"
import { AutomationRunPage } from "#web/screens/run/automation-run-page.tsx"
import { AutomationScreen } from "../../../../automations/automation-screen.tsx"
import { NotFoundScreen } from "../../../../root/not-found-screen.tsx"

const AutomationRunScreen = () => {
  const { automationId, runId } = Route.useParams()
  return (
    <AutomationScreen key={`${automationId}/${runId}`}>
      <AutomationRunPage automationId={automationId} runId={runId} notFound={<NotFoundScreen />} />
    </AutomationScreen>
  )
}

export const Route = createFileRoute("/automations/$automationId_/runs/$runId")({ component: AutomationRunScreen })
