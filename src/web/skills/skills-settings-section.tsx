import { useNavigate } from "@tanstack/react-router"
import { NEW_THREAD_PATH } from "#web/base/app-paths.ts"
import { useLeaveSettingsAfter } from "#web/settings/settings-modal-state.ts"
import { trySkillNavState } from "./carried-skill.ts"
import { SkillsList } from "./library/skills-list.tsx"
import { SKILL_ROUTE, skillPath } from "./skill-path.ts"

export const SkillsSettingsSection = () => {
  const navigate = useNavigate()
  const leaveSettingsAfter = useLeaveSettingsAfter()

  const openSkill = (skillId: string) =>
    leaveSettingsAfter(() => navigate({ to: SKILL_ROUTE, params: { skillId } }), skillPath(skillId))

  const trySkill = (skillId: string) => {
    // A new thread that is already open behind the dialog keeps its workspace.
    const search = window.location.pathname === NEW_THREAD_PATH || {}
    leaveSettingsAfter(
      () => navigate({ to: NEW_THREAD_PATH, search, state: trySkillNavState(skillId) }),
      NEW_THREAD_PATH,
    )
  }

  return <SkillsList onOpenSkill={openSkill} onRowOpen={openSkill} onTry={trySkill} />
}
