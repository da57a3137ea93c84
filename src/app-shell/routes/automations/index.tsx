import { createFileRoute } from "@tanstack/react-router"
import { AutomationsGate } from "#web/automations/automations-gate.tsx"
import { AutomationsPage } from "#web/automations/list/automations-page.tsx"

const AutomationsScreen = () => (
  <AutomationsGate>
    <AutomationsPage />
  </AutomationsGate>
)

export const Route = createFileRoute("/automations/")({ component: AutomationsScreen })
