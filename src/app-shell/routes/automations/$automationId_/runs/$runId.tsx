import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../../../../plain/not-available.tsx"

export const Route = createFileRoute("/automations/$automationId_/runs/$runId")({
  component: () => <PlainPage title="Automation run" icon="ph:robot" purpose="What one run of an automation did." />,
})
