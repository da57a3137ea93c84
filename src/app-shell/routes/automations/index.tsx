import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../../plain/not-available.tsx"

export const Route = createFileRoute("/automations/")({
  component: () => (
    <PlainPage title="Automations" icon="ph:robot" purpose="Work that runs by itself before and after your meetings." />
  ),
})
