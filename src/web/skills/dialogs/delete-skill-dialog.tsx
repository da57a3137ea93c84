import { Button } from "#design-system/controls/button.tsx"
import { deleteConfirmHeading } from "#design-system/dialogs/confirm-dialog.tsx"
import { DialogFooter } from "#design-system/dialogs/dialog.tsx"
import type { SkillScope } from "#web/api/skills/skill.ts"
import { CancelButton, type OpenState, SkillDialog } from "./skill-dialog.tsx"

interface Props extends OpenState {
  readonly skillName: string
  readonly scope: SkillScope
  readonly onConfirm: () => void
}

export const DeleteSkillDialog = ({ open, onOpenChange, skillName, scope, onConfirm }: Props) => (
  <SkillDialog
    open={open}
    onOpenChange={onOpenChange}
    title={deleteConfirmHeading(skillName)}
    description={
      scope === "owner"
        ? "This deletes the skill. This can't be undone."
        : "Deleting it removes it for everyone on the team. This can't be undone."
    }
  >
    <DialogFooter>
      <CancelButton />
      {/* Disabled while the dialog fades, so that a double click deletes once. */}
      <Button
        variant="destructive"
        disabled={!open}
        onClick={() => {
          onOpenChange(false)
          onConfirm()
        }}
      >
        Delete
      </Button>
    </DialogFooter>
  </SkillDialog>
)
