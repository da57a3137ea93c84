import type { CloseAutoFocus } from "#design-system/dialogs/dialog.tsx"
import { ConfirmDialog, deleteConfirmHeading } from "#design-system/dialogs/confirm-dialog.tsx"
import { RenameDialog } from "#design-system/dialogs/rename-dialog.tsx"
import { type ArtifactRemovalScope, removalScopeText } from "./removal-scope.ts"

export type ArtifactDialogKind = "delete" | "rename"

export interface ArtifactWrites {
  readonly onRename: (id: string, name: string) => void
  readonly onDelete: (id: string) => void
}

interface ArtifactDialogsProps {
  readonly open: ArtifactDialogKind | null
  readonly onClose: () => void
  readonly name: string
  readonly scope: ArtifactRemovalScope
  readonly onRename: (name: string) => void
  readonly onDelete: () => void
}

/**
 * For dialogs opened from the menu of an artifact. In a list, focuses the artifact's row, because the menu's button is
 * visible only on hover and focus. Elsewhere, that button gets the focus, as after any dialog.
 */
export const focusRowOfMenu: CloseAutoFocus = (event, target) => {
  const row = target?.closest("li")
  if (!row) return
  event.preventDefault()
  row.querySelector("button")?.focus({ preventScroll: true })
}

export const ArtifactDialogs = ({ open, onClose, name, scope, onRename, onDelete }: ArtifactDialogsProps) => {
  const shared = { onOpenChange: (isOpen: boolean) => isOpen || onClose(), onCloseAutoFocus: focusRowOfMenu }
  return (
    <>
      <RenameDialog
        {...shared}
        open={open === "rename"}
        entityLabel="artifact"
        currentName={name}
        onConfirm={onRename}
      />
      <ConfirmDialog
        {...shared}
        open={open === "delete"}
        heading={deleteConfirmHeading(name)}
        body={removalScopeText(scope)}
        confirmLabel="Delete"
        onConfirm={() => {
          onDelete()
          onClose()
        }}
      />
    </>
  )
}
