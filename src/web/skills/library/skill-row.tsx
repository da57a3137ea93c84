import { Link } from "@tanstack/react-router"
import type { MouseEvent, ReactNode } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET, ROW_END_CLASSES } from "#design-system/styles/shared-classes.ts"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { SkillIcon } from "../skill-icon.tsx"
import { skillRowSubtitle, skillRowTrailing } from "../skill-labels.ts"
import { SKILL_ROUTE } from "../skill-path.ts"
import { SkillTags } from "../skill-tags.tsx"

interface Props {
  readonly skill: ManagedSkill
  readonly now: number
  /** Replaces the link's navigation on plain clicks. Modified clicks still open a new tab or window. */
  readonly onOpen: ((id: string) => void) | undefined
  /** Positioned over the end of the link, because a link may not contain a button. */
  readonly menu: ReactNode
}

const isPlainClick = ({ altKey, button, ctrlKey, metaKey, shiftKey }: MouseEvent) =>
  button === 0 && !(altKey || ctrlKey || metaKey || shiftKey)

export const SkillRow = ({ skill, now, onOpen, menu }: Props) => (
  <li className="group/row relative rounded transition-colors hover:bg-secondary-hover has-data-[state=open]:bg-secondary-hover">
    <Link
      to={SKILL_ROUTE}
      params={{ skillId: skill.id }}
      className={cn("flex min-h-14 items-center gap-3 rounded px-3 py-2", FOCUS_RING_INSET)}
      onClick={(event) => {
        if (!onOpen || !isPlainClick(event)) return
        event.preventDefault()
        onOpen(skill.id)
      }}
    >
      <SkillIcon size="row" />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-x-2 gap-y-1 max-sm:flex-wrap">
          <span dir="auto" className="truncate type-button leading-5">
            {skill.name}
          </span>
          <span className="flex shrink-0 gap-1.5 max-sm:max-w-full max-sm:flex-wrap">
            <SkillTags skill={skill} now={now} />
          </span>
        </span>
        <span className="block truncate type-helper text-muted-foreground">{skillRowSubtitle(skill)}</span>
      </span>
      <span className={cn("type-helper text-muted-foreground tabular-nums", menu ? ROW_END_CLASSES : "shrink-0")}>
        {skillRowTrailing(skill, now)}
      </span>
    </Link>
    {menu}
  </li>
)
