/*
 * Shows a dialog with one field for a skill's new name. A submitted name is trimmed and checked,
 * then passed to `onRename` with a completion from the pending dialog. Success closes the dialog,
 * while a refusal appears under the field with the typed text still in place.
 */
import { type SyntheticEvent, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { DialogFooter } from "#design-system/dialogs/dialog.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { type PendingDialog, usePendingDialog } from "#web/base/dialogs/use-pending-dialog.ts"
import type { Completion } from "../data/skill-write-outcome.ts"
import { CancelButton, type OpenState, SkillDialog } from "./skill-dialog.tsx"

interface Props extends OpenState {
  readonly currentName: string
  readonly onRename: (name: string, completion: Completion) => void
}

const RenameSkillForm = (props: Props & { readonly dialog: PendingDialog }) => {
  const { open, onOpenChange, currentName, onRename, dialog } = props
  // Takes `currentName` only when the form mounts; a later change of the prop doesn't overwrite
  // what the user has typed.
  const [text, setText] = useState(currentName)
  const [error, setError] = useState<string | null>(null)

  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    if (dialog.pending || !open) return // The form is still there while the dialog fades.
    const name = text.trim()
    if (name === "") return setError("Required")
    // Compares the trimmed text, so " Recap " for a skill named "Recap" just closes the dialog and
    // sends nothing.
    if (name === currentName) return onOpenChange(false)
    onRename(
      name,
      dialog.start((message) => (message === null ? onOpenChange(false) : setError(message))),
    )
  }

  return (
    <form noValidate className="flex flex-col gap-6" onSubmit={submit}>
      <TextField
        label="Name"
        required
        autoComplete="off"
        value={text}
        readOnly={dialog.pending}
        error={error}
        onChange={({ target }) => {
          setText(target.value)
          // The error belongs to the text that was submitted, so it goes once that text changes.
          setError(null)
        }}
      />
      <DialogFooter>
        <CancelButton disabled={dialog.pending} />
        <Button type="submit" disabled={dialog.pending}>
          Rename
        </Button>
      </DialogFooter>
    </form>
  )
}

export const RenameSkillDialog = (props: Props) => {
  // Unlike the create dialog, this one doesn't ask to be closable while pending, and its form
  // gives `start` no handler for that case.
  const dialog = usePendingDialog(props.open, props.onOpenChange)
  return (
    <SkillDialog
      open={props.open}
      onOpenChange={dialog.onOpenChange}
      title="Rename skill"
      description={`${PRODUCT_NAME} uses the name when you pick the skill in the composer.`}
    >
      <RenameSkillForm {...props} dialog={dialog} />
    </SkillDialog>
  )
}
