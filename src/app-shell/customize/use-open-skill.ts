import { useNavigate } from "@tanstack/react-router"
import { logRejection } from "#web/base/log-rejection.ts"
import { SKILL_ROUTE } from "#web/skills/skill-path.ts"

export const useOpenSkill = () => {
  const navigate = useNavigate()
  return (skillId: string): void => logRejection(navigate({ to: SKILL_ROUTE, params: { skillId } }))
}
