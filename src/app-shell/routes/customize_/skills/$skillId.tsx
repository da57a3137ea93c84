import { createFileRoute } from "@tanstack/react-router"
import { CustomizeSkillPage } from "../../../customize/customize-skill-page.tsx"

const SkillScreen = () => <CustomizeSkillPage skillId={Route.useParams().skillId} />

export const Route = createFileRoute("/customize_/skills/$skillId")({ component: SkillScreen })
