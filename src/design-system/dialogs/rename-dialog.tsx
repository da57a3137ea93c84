import { type SyntheticEvent, useEffect, useRef, useState } from "react"
import { Button } from "../controls/button.tsx"
import {
  type CloseAutoFocus,
  Dialog,
  DialogClose,
  DialogContent,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "./dialog.tsx"
import { TextField } from "../fields/text-field.tsx"

/** The backend's limit for a thread's title. */
const MAX_NAME_LENGTH = 500

interface RenameFormProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly currentName: string
  /** What is being renamed, such as "thread". */
  readonly entityLabel: string
  /** Called with the trimmed name, and only when it differs from the current one. */
  readonly onConfirm: (name: string) => void
  readonly confirmLabel?: string | undefined
  readonly placeholder?: string | undefined
  readonly hideFieldLabel?: boolean | undefined
  readonly showCancel?: boolean | undefined
  /** When given, the confirm button is always enabled, and confirming an empty name shows this message. */
  readonly requiredMessage?: string | undefined
}

/** The typed name. It starts anew whenever the dialog opens, and follows the given name until the user types. */
const useDraft = (open: boolean, name: string) => {
  const inputRef = useRef<HTMLInputElement>(null)
  const [draft, setDraft] = useState({ text: name, isRefused: false })
  const startsFrom = open ? name : null
  const [startedFrom, setStartedFrom] = useState(startsFrom)
  const isTyped = startsFrom !== null && startedFrom !== null && draft.text !== startedFrom
  if (startsFrom !== startedFrom && !isTyped) {
    setStartedFrom(startsFrom)
    if (startsFrom !== null) setDraft({ text: startsFrom, isRefused: false })
  }

  useEffect(() => {
    if (startedFrom === null) return
    const frame = requestAnimationFrame(() => inputRef.current?.select())
    return () => cancelAnimationFrame(frame)
  }, [startedFrom])

  return { inputRef, draft, setDraft }
}

const RenameForm = ({
  open,
  firstText,
  onOpenChange,
  currentName,
  entityLabel,
  onConfirm,
  confirmLabel = "Save",
  placeholder,
  hideFieldLabel = false,
  showCancel = true,
  requiredMessage,
}: RenameFormProps & { readonly firstText: string }) => {
  const { inputRef, draft, setDraft } = useDraft(open, firstText)
  const name = draft.text.trim()
  const isChanged = name !== "" && name !== currentName.trim()
  const canSubmit = requiredMessage !== undefined || isChanged

  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    event.stopPropagation() // React would carry it through the portal to a form around the dialog's owner.
    if (!open || !canSubmit) return // The form can still be submitted while the dialog fades out.
    if (name === "") return setDraft({ ...draft, isRefused: true })
    if (isChanged) onConfirm(name)
    onOpenChange(false)
  }

  return (
    <form className="flex flex-col gap-6" onSubmit={submit}>
      <TextField
        ref={inputRef}
        label={`${entityLabel} name`}
        hideLabel={hideFieldLabel}
        className="[&>label]:first-letter:uppercase"
        autoComplete="off"
        maxLength={MAX_NAME_LENGTH}
        placeholder={placeholder}
        value={draft.text}
        error={draft.isRefused && requiredMessage}
        onChange={(event) => setDraft({ text: event.target.value, isRefused: false })}
      />
      <DialogFooter>
        {showCancel && (
          <DialogClose>
            <Button variant="ghost">Cancel</Button>
          </DialogClose>
        )}
        <Button type="submit" disabled={!canSubmit}>
          {confirmLabel}
        </Button>
      </DialogFooter>
    </form>
  )
}

export interface RenameDialogProps extends RenameFormProps {
  /** For a dialog that several items share. */
  readonly itemId?: string | undefined
  readonly onCloseAutoFocus?: CloseAutoFocus | undefined
}

interface Confirmed {
  readonly itemId: string | undefined
  readonly from: string
  readonly name: string
}

export const RenameDialog = ({ itemId, onCloseAutoFocus, ...props }: RenameDialogProps) => {
  const { currentName, onConfirm } = props
  // The dialog closes before the rename has been answered. While the item still has its old name, as after a refusal, the
  // dialog opens with the name that the user typed.
  const [confirmed, setConfirmed] = useState<Confirmed>()
  const latest = confirmed?.itemId === itemId ? confirmed : undefined
  if (latest && latest.from !== currentName) setConfirmed(undefined)
  return (
    <Dialog open={props.open} onOpenChange={props.onOpenChange}>
      <DialogContent className="sm:max-w-[420px]" onCloseAutoFocus={onCloseAutoFocus}>
        <DialogHeader>
          <DialogTitle className="font-semibold">Rename {props.entityLabel}</DialogTitle>
        </DialogHeader>
        <RenameForm
          {...props}
          firstText={latest?.name ?? currentName}
          onConfirm={(name) => {
            setConfirmed({ itemId, from: currentName, name })
            onConfirm(name)
          }}
        />
      </DialogContent>
    </Dialog>
  )
}
