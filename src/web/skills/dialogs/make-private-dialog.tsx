/*
 * Asks for confirmation before a skill is made private, with an explanation worked out from the
 * skill itself.
 */
import { ConfirmDialog } from "#design-system/dialogs/confirm-dialog.tsx"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { makePrivateExplanation } from "../skill-labels.ts"
import type { OpenState } from "./skill-dialog.tsx"

interface Props extends OpenState {
  readonly skill: ManagedSkill
  readonly onConfirm: () => void
}

export const MakePrivateDialog = ({ open, onOpenChange, skill, onConfirm }: Props) => (
  <ConfirmDialog
    open={open}
    onOpenChange={onOpenChange}
    showCloseButton={false}
    destructive={false}
    heading={`Make ${skill.name} private?`}
    body={makePrivateExplanation(skill)}
    confirmLabel="Make private"
    onConfirm={() => {
      // Closes without waiting for the write, so a refusal can't be shown in this dialog.
      onOpenChange(false)
      onConfirm()
    }}
  />
)
