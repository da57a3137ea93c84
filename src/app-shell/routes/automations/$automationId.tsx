import { createFileRoute } from "@tanstack/react-router"
import { AutomationDetailPage } from "#web/automations/detail/automation-detail-page.tsx"
import { AutomationScreen } from "../../automations/automation-screen.tsx"
import { NotFoundScreen } from "../../root/not-found-screen.tsx"

const AutomationDetailScreen = () => {
  const { automationId } = Route.useParams()
  return (
    <AutomationScreen key={automationId}>
      <AutomationDetailPage automationId={automationId} notFound={<NotFoundScreen />} />
    </AutomationScreen>
  )
}

export const Route = createFileRoute("/automations/$automationId")({ component: AutomationDetailScreen })
