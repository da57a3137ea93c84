import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { ROW_END_MENU_CLASSES } from "#design-system/styles/shared-classes.ts"
import { DeleteMenuItem } from "#design-system/menus/delete-menu-item.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import type { SkillAdding } from "../data/use-skill-adding.ts"
import { DuplicateSkillItem } from "../duplicate-skill-item.tsx"
import { onOffMenuLabel } from "../skill-labels.ts"
import { canChangeSkillScope, canManageSkill, skillOnOff } from "../skill-permissions.ts"
import { useSkillRowActions } from "./use-skill-row-actions.ts"

interface Props {
  readonly skill: ManagedSkill
  readonly adding: SkillAdding
  readonly onMakePrivate: () => void
  readonly onDelete: () => void
}

const MenuEntries = ({ skill, adding, onMakePrivate, onDelete }: Props) => {
  const { setEnabled, setMyChoice, share } = useSkillRowActions()
  const onOff = skillOnOff(skill)
  return (
    <>
      {onOff && (
        <DropdownMenuItem onSelect={() => (onOff.kind === "own" ? setEnabled : setMyChoice)(skill, !onOff.on)}>
          <Icon icon={onOff.on ? "ph:toggle-left" : "ph:toggle-right"} />
          {onOffMenuLabel(onOff)}
        </DropdownMenuItem>
      )}
      {canChangeSkillScope(skill) &&
        (skill.scope === "organization" ? (
          <DropdownMenuItem onSelect={runAfterMenuCloses(onMakePrivate)}>
            <Icon icon="ph:lock-simple" />
            Make private
          </DropdownMenuItem>
        ) : (
          <DropdownMenuItem onSelect={() => share(skill)}>
            <Icon icon="ph:users" />
            Share with team
          </DropdownMenuItem>
        ))}
      <DuplicateSkillItem skill={skill} adding={adding} />
      {canManageSkill(skill) && <DeleteMenuItem onSelect={onDelete} />}
    </>
  )
}

export const SkillRowMenu = (props: Props) => (
  <DropdownMenu modal={false}>
    <DropdownMenuTrigger asChild>
      <Button
        variant="ghost"
        size="icon"
        aria-label={`Options for ${props.skill.name}`}
        className={ROW_END_MENU_CLASSES}
      >
        <Icon icon="ph:dots-three-vertical" />
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end" className="min-w-50">
      <MenuEntries {...props} />
    </DropdownMenuContent>
  </DropdownMenu>
)
