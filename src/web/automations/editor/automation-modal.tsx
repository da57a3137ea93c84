/*
 * Shows the dialog around AutomationForm, for a new automation or an existing one. The parent owns
 * the open state: closing by the dialog itself goes through usePendingDialog, while the form's
 * onClose calls onOpenChange directly. An effect hands the mode to rememberOpenForm while the
 * dialog is open, and null otherwise. Each opening changes the key of the content, which gives it
 * a new form.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from "#design-system/dialogs/dialog.tsx"
import { focusPage } from "#design-system/dialogs/focus-page.ts"
import { usePendingDialog } from "#web/base/dialogs/use-pending-dialog.ts"
import { AutomationForm } from "./automation-form.tsx"
import type { AutomationFormMode } from "./form-state.ts"
import { rememberOpenForm } from "./kept-form.ts"

export interface AutomationModalProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly mode: AutomationFormMode
}

export const AutomationModal = ({ open, onOpenChange, mode }: AutomationModalProps) => {
  const submit = usePendingDialog(open, onOpenChange, { isClosable: true })
  const nameRef = useRef<HTMLInputElement>(null)
  // The content stays mounted while it fades, and an opening in that time must still get a fresh form.
  const [opening, setOpening] = useState({ open, count: 0 })
  // Set during the render, so React renders again with the new key before anything is shown. Only
  // an opening counts: it takes the count from 0 to 1, while closing leaves it at 1 and so doesn't
  // remount the content that is fading.
  if (opening.open !== open) setOpening({ open, count: opening.count + Number(open) })

  // Reads the latest mode without being a dependency, so a new mode object alone doesn't run the
  // effect again.
  const remember = useEffectEvent((isOpen: boolean) => rememberOpenForm(isOpen ? mode : null))
  useEffect(() => remember(open), [open])

  return (
    <Dialog open={open} onOpenChange={submit.onOpenChange}>
      <DialogContent
        key={opening.count}
        showCloseButton={false}
        className="flex max-h-[90dvh] flex-col gap-0 overflow-hidden p-0 sm:max-w-150 low:overflow-y-auto"
        onOpenAutoFocus={(event) => {
          event.preventDefault()
          nameRef.current?.focus()
        }}
        onCloseAutoFocus={focusPage}
      >
        <DialogHeader className="border-b border-border-subtle px-6 pt-6 pb-4 text-start">
          <DialogTitle className="font-semibold">
            {mode.kind === "edit" ? "Edit automation" : "New automation"}
          </DialogTitle>
          <DialogDescription>Set up work {PRODUCT_NAME} does on its own around your meetings.</DialogDescription>
        </DialogHeader>
        <AutomationForm mode={mode} submit={submit} nameRef={nameRef} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}
