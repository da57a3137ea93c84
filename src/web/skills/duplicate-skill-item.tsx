import { Icon } from "#design-system/icons/icon.tsx"
import { DropdownMenuItem } from "#design-system/menus/dropdown-menu.tsx"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import type { SkillAdding } from "./data/use-skill-adding.ts"

export const DuplicateSkillItem = ({ skill, adding }: { readonly skill: ManagedSkill; readonly adding: SkillAdding }) =>
  skill.duplicable && (
    <DropdownMenuItem disabled={adding.duplicating(skill.id)} onSelect={() => adding.duplicate(skill.id)}>
      <Icon icon="ph:copy" />
      Duplicate
    </DropdownMenuItem>
  )
