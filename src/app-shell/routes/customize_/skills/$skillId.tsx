import { createFileRoute } from "@tanstack/react-router"
import { PlainPage } from "../../../plain/not-available.tsx"

export const Route = createFileRoute("/customize_/skills/$skillId")({
  component: () => <PlainPage title="Skill" icon="ph:file-text" purpose="The instructions of one skill." />,
})
