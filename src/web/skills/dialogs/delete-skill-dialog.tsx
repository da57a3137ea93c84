/*
 * Asks for confirmation before a skill is deleted, and warns of the loss for the whole team unless
 * the scope is "owner".
 */
import { ConfirmDialog, deleteConfirmHeading } from "#design-system/dialogs/confirm-dialog.tsx"
import type { SkillScope } from "#web/api/skills/skill.ts"
import type { OpenState } from "./skill-dialog.tsx"

interface Props extends OpenState {
  readonly skillName: string
  readonly scope: SkillScope
  readonly onConfirm: () => void
}

export const DeleteSkillDialog = ({ open, onOpenChange, skillName, scope, onConfirm }: Props) => (
  <ConfirmDialog
    open={open}
    onOpenChange={onOpenChange}
    showCloseButton={false}
    heading={deleteConfirmHeading(skillName)}
    body={
      scope === "owner"
        ? "This deletes the skill. This can't be undone."
        : "Deleting it removes it for everyone on the team. This can't be undone."
    }
    confirmLabel="Delete"
    onConfirm={() => {
      // Closes first, so the dialog doesn't stay up while the delete runs; its outcome has to be
      // reported elsewhere.
      onOpenChange(false)
      onConfirm()
    }}
  />
)
