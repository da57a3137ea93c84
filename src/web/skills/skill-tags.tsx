import { Badge } from "#design-system/status/badge.tsx"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { skillTags } from "./skill-labels.ts"

export const SkillTags = ({ now, skill }: { readonly skill: ManagedSkill; readonly now: number }) =>
  skillTags(skill, now).map((tag) => (
    <Badge key={tag} variant="secondary" className="py-px">
      {tag}
    </Badge>
  ))
