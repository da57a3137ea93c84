import { createFileRoute } from "@tanstack/react-router"
import { AutomationScreen } from "../../../../automations/automation-screen.tsx"
import { PlainPage } from "../../../../plain/not-available.tsx"

const AutomationRunScreen = () => {
  const { automationId, runId } = Route.useParams()
  return (
    <AutomationScreen key={`${automationId}/${runId}`}>
      <PlainPage title="Automation run" icon="ph:robot" purpose="What one run of an automation did." />
    </AutomationScreen>
  )
}

export const Route = createFileRoute("/automations/$automationId_/runs/$runId")({ component: AutomationRunScreen })
