import { Button } from "#design-system/controls/button.tsx"
import { DialogFooter } from "#design-system/dialogs/dialog.tsx"
import { SkillDialog } from "./skill-dialog.tsx"

interface Props {
  readonly open: boolean
  readonly onKeepEditing: () => void
  readonly onDiscard: () => void
  readonly saving: boolean
}

export const isInDiscardDialog = (element: Element): boolean => element.closest("[data-skill-discard-dialog]") !== null

export const DiscardDraftDialog = ({ open, onKeepEditing, onDiscard, saving }: Props) => (
  <SkillDialog
    data-skill-discard-dialog
    open={open}
    onOpenChange={onKeepEditing}
    title="Discard this draft?"
    description={saving ? "Saving your changes…" : "Your changes haven't been saved and will be lost."}
  >
    <DialogFooter>
      <Button variant="ghost" onClick={onKeepEditing}>
        Keep editing
      </Button>
      <Button variant="destructive" disabled={saving} onClick={onDiscard}>
        Discard
      </Button>
    </DialogFooter>
  </SkillDialog>
)
