import { AttachmentChip } from "#design-system/content/attachment-chip.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import type { InvocableSkill } from "#web/api/skills/skill.ts"
import { SETUP_NEEDED, skillSlug } from "./skill-choice.ts"

interface Props {
  readonly skill: InvocableSkill
  readonly onRemove: () => void
  readonly disabled?: boolean
  readonly className?: string
}

export const SkillChip = ({ skill, ...chip }: Props) => (
  <Tooltip delayDuration={300}>
    <TooltipTrigger asChild>
      <AttachmentChip label={`/${skillSlug(skill)}`} note={!skill.ready && SETUP_NEEDED} keepFieldFocus {...chip} />
    </TooltipTrigger>
    {skill.description && <TooltipContent side="top">{skill.description}</TooltipContent>}
  </Tooltip>
)
