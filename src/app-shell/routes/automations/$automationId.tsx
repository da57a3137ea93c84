import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../../plain/not-available.tsx"

export const Route = createFileRoute("/automations/$automationId")({
  component: () => (
    <PlainPage title="Automation" icon="ph:robot" purpose="The instructions and the runs of one automation." />
  ),
})
