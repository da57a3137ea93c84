import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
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
import { canManageSkill } from "../skill-permissions.ts"
import { tryHintText } from "./skill-try-state.ts"
import { DRAFT_BLOCKS_HINT, type SkillEditor } from "./use-skill-editor.ts"

const LabelWithHint = ({ label, hint }: { readonly label: string; readonly hint: string | null }) => (
  <span className="flex flex-col gap-1">
    {label}
    {hint && <span className="type-compact">{hint}</span>}
  </span>
)

interface Props {
  readonly skill: ManagedSkill
  readonly editor: SkillEditor
  readonly adding: SkillAdding
  readonly onTry: () => void
  readonly onRename: () => void
  readonly onDelete: () => void
}

export const SkillOptionsMenu = ({
  skill,
  editor: { editing, tryState },
  adding,
  onTry,
  onRename,
  onDelete,
}: Props) => {
  const canManage = canManageSkill(skill)
  if (tryState === "absent" && !canManage && !skill.duplicable) return null
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label="Skill options">
          <Icon icon="ph:dots-three-vertical" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="min-w-50">
        {tryState !== "absent" && (
          <DropdownMenuItem disabled={tryState !== "ready"} onSelect={runAfterMenuCloses(onTry)}>
            <Icon icon="ph:chat-circle" className="self-start" />
            <LabelWithHint label={`Try skill with ${PRODUCT_NAME}`} hint={tryHintText(tryState)} />
          </DropdownMenuItem>
        )}
        {canManage && (
          <DropdownMenuItem disabled={editing} onSelect={runAfterMenuCloses(onRename)}>
            <Icon icon="ph:pencil-simple" className="self-start" />
            <LabelWithHint label="Rename" hint={editing ? DRAFT_BLOCKS_HINT : null} />
          </DropdownMenuItem>
        )}
        <DuplicateSkillItem skill={skill} adding={adding} />
        {canManage && <DeleteMenuItem onSelect={onDelete} />}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
