import { type ChangeEvent, type SyntheticEvent, useEffect, useId, useRef, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { DialogFooter } from "#design-system/dialogs/dialog.tsx"
import { focusPage } from "#design-system/dialogs/focus-page.ts"
import { describedBy, FieldNote } from "#design-system/fields/field-note.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { Textarea } from "#design-system/fields/textarea.tsx"
import type { Completion } from "../data/skill-write-outcome.ts"
import type { NewSkillInput } from "../data/skills-api.ts"
import { CancelButton, type OpenState, SkillDialog } from "./skill-dialog.tsx"
import { useDialogDraft } from "./use-dialog-draft.tsx"
import { type PendingDialog, usePendingDialog } from "./use-pending-dialog.ts"

const CREATE_SKILL_PLACEHOLDER = `# Prep for a call

Before the call, give me:
- Who is attending and what each of them owns
- What happened last time we spoke
- Two things worth opening with`

type Field = keyof NewSkillInput

interface Props extends OpenState {
  readonly onCreate: (input: NewSkillInput, completion: Completion) => void
}

interface FormProps extends Props {
  readonly dialog: PendingDialog
  readonly onDraftChange: (isDraft: boolean) => void
}

const CreateSkillForm = ({ open, onOpenChange, onCreate, onDraftChange, dialog }: FormProps) => {
  const id = useId()
  const nameRef = useRef<HTMLInputElement>(null)
  const bodyRef = useRef<HTMLTextAreaElement>(null)
  const [values, setValues] = useState<NewSkillInput>({ name: "", description: "", body: "" })
  const [missing, setMissing] = useState<ReadonlyArray<Field>>([])
  const [refusal, setRefusal] = useState<string | null>(null)

  const isDraft = Object.values(values).some((value) => value.trim() !== "")
  useEffect(() => onDraftChange(isDraft), [isDraft, onDraftChange])

  const bind = (field: Field) => ({
    value: values[field],
    readOnly: dialog.pending,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
      setValues({ ...values, [field]: target.value })
      setMissing(missing.filter((other) => other !== field))
      setRefusal(null)
    },
  })

  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    if (dialog.pending || !open) return // The form is still there while the dialog fades.
    const input = { name: values.name.trim(), description: values.description.trim(), body: values.body.trim() }
    setMissing((["name", "body"] as const).filter((field) => input[field] === ""))
    if (input.name === "") return nameRef.current?.focus()
    if (input.body === "") return bodyRef.current?.focus()
    setRefusal(null)
    onCreate(
      input,
      dialog.start((message) => (message === null ? onOpenChange(false) : setRefusal(message))),
    )
  }

  const isBodyMissing = missing.includes("body")
  return (
    <form noValidate className="flex flex-col gap-4" onSubmit={submit}>
      <TextField
        {...bind("name")}
        ref={nameRef}
        label="Name"
        placeholder="Post-call follow-up email"
        required
        autoComplete="off"
        error={missing.includes("name") && "Required"}
        aria-describedby={describedBy(refusal !== null && `${id}-refusal`)}
      />
      <TextField
        {...bind("description")}
        label="Description"
        placeholder="Use after a call to draft the follow-up email"
        autoComplete="off"
      />
      <div className="flex flex-col gap-1.5">
        <label htmlFor={id} className="type-label">
          Instructions
        </label>
        <Textarea
          {...bind("body")}
          ref={bodyRef}
          id={id}
          rows={9}
          required
          spellCheck={false}
          placeholder={CREATE_SKILL_PLACEHOLDER}
          aria-invalid={isBodyMissing}
          aria-describedby={describedBy(isBodyMissing && `${id}-error`)}
          className="resize-y font-mono text-sm"
        />
        {isBodyMissing && (
          <FieldNote isError id={`${id}-error`}>
            Required
          </FieldNote>
        )}
      </div>
      {refusal !== null && (
        <FieldNote isError id={`${id}-refusal`}>
          {refusal}
        </FieldNote>
      )}
      <DialogFooter className="mt-2">
        <CancelButton disabled={dialog.pending} />
        <Button type="submit" disabled={dialog.pending}>
          Create
        </Button>
      </DialogFooter>
    </form>
  )
}

export const CreateSkillDialog = (props: Props) => {
  const dialog = usePendingDialog(props.open, props.onOpenChange)
  const draft = useDialogDraft(props, dialog.pending)
  return (
    <>
      <SkillDialog
        open={props.open}
        onOpenChange={dialog.onOpenChange}
        title="Create a skill"
        description={`Give ${PRODUCT_NAME} a named set of instructions it can follow on demand.`}
        className="sm:max-w-140"
        onCloseAutoFocus={focusPage}
        {...draft.contentProps}
      >
        <CreateSkillForm {...props} dialog={dialog} onDraftChange={draft.onDraftChange} />
      </SkillDialog>
      {draft.question}
    </>
  )
}
