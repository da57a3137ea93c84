import { Button } from "#design-system/controls/button.tsx"
import { DialogFooter } from "#design-system/dialogs/dialog.tsx"
import type { ManagedSkill } from "#web/api/skills/skill.ts"
import { makePrivateExplanation } from "../skill-labels.ts"
import { CancelButton, type OpenState, SkillDialog } from "./skill-dialog.tsx"

interface Props extends OpenState {
  readonly skill: ManagedSkill
  readonly onConfirm: () => void
}

export const MakePrivateDialog = ({ open, onOpenChange, skill, onConfirm }: Props) => (
  <SkillDialog
    open={open}
    onOpenChange={onOpenChange}
    title={`Make ${skill.name} private?`}
    description={makePrivateExplanation(skill)}
  >
    <DialogFooter>
      <CancelButton />
      <Button
        disabled={!open}
        onClick={() => {
          onOpenChange(false)
          onConfirm()
        }}
      >
        Make private
      </Button>
    </DialogFooter>
  </SkillDialog>
)
