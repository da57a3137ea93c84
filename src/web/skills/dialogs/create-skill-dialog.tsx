/*
 * Shows a dialog in which the user writes a new skill, with the draft kept in a persisted atom and
 * not in component state. Submitting trims and checks the fields, then passes them to `onCreate`
 * with a completion made by the pending dialog. A refusal appears in the form, or as a toast if
 * the dialog was closed in the meantime. A successful create or a confirmed discard clears the
 * draft, while merely closing the dialog keeps it.
 */
import { useAtom } from "@effect/atom-react"
import { Equal, Schema } from "effect"
import { type ChangeEvent, type SyntheticEvent, useId, useRef, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { DialogFooter } from "#design-system/dialogs/dialog.tsx"
import { focusPage } from "#design-system/dialogs/focus-page.ts"
import { describedBy, FieldNote } from "#design-system/fields/field-note.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { Textarea } from "#design-system/fields/textarea.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useOnceGone } from "#web/base/dialogs/use-once-gone.ts"
import { type PendingDialog, usePendingDialog } from "#web/base/dialogs/use-pending-dialog.ts"
import { draftStorage } from "#web/base/storage/draft-storage.ts"
import { persistedAtom } from "#web/base/storage/persisted-atom.ts"
import type { Completion } from "../data/skill-write-outcome.ts"
import type { NewSkillInput } from "../data/skills-api.ts"
import { DiscardDraftDialog } from "./discard-draft-dialog.tsx"
import { type OpenState, SkillDialog } from "./skill-dialog.tsx"

const CREATE_SKILL_PLACEHOLDER = `# Prep for a call

Before the call, give me:
- Who is attending and what each of them owns
- What happened last time we spoke
- Two things worth opening with`

type Field = keyof NewSkillInput

interface Props extends OpenState {
  readonly onCreate: (input: NewSkillInput, completion: Completion) => void
}

const EMPTY: NewSkillInput = { name: "", description: "", body: "" }

/**
 * The draft is stored as JSON text and has to match this schema when read back, so a field added
 * to `NewSkillInput` must be added here and to `EMPTY` too. Writing null to the atom brings back
 * the default.
 */
const newSkillAtom = persistedAtom({
  ...draftStorage(),
  key: "skill-new",
  schema: Schema.fromJsonString(
    Schema.Struct({ name: Schema.String, description: Schema.String, body: Schema.String }),
  ),
  defaultValue: EMPTY,
})

/** What is written here is kept until the skill is created or the user cancels. */
const CreateSkillForm = ({ open, onOpenChange, onCreate, dialog }: Props & { readonly dialog: PendingDialog }) => {
  const id = useId()
  const nameRef = useRef<HTMLInputElement>(null)
  const bodyRef = useRef<HTMLTextAreaElement>(null)
  const [values, setValues] = useAtom(newSkillAtom)
  // The required fields found empty at the last submit. Each leaves the list as soon as the user
  // types in it.
  const [missing, setMissing] = useState<ReadonlyArray<Field>>([])
  const [refusal, setRefusal] = useState<string | null>(null)
  const onceGone = useOnceGone()
  const [isDiscardAsked, askToDiscard] = useState(false)
  const { showToast } = useGlobalToast()

  // Ties a field to the draft. It is read-only while a create is pending, so the text can't drift
  // from what was sent as long as the dialog stays open.
  const bind = (field: Field) => ({
    value: values[field],
    readOnly: dialog.pending,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLTextAreaElement>) => {
      // Stores the text untrimmed, because trimming at each key press would make it impossible to
      // type a space between words.
      setValues({ ...values, [field]: target.value })
      setMissing(missing.filter((other) => other !== field))
      // A refusal may concern any of the fields, so a change to one of them clears it.
      setRefusal(null)
    },
  })

  const close = () => {
    // Clearing waits until the dialog has gone; done at once, the fields would turn empty before
    // the user's eyes while it fades.
    onceGone(() => setValues(null))
    onOpenChange(false)
  }

  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    if (dialog.pending || !open) return // The form is still there while the dialog fades.
    // Only this copy is trimmed; the draft stays as typed. A name of just spaces becomes "" and
    // counts as missing.
    const input = { name: values.name.trim(), description: values.description.trim(), body: values.body.trim() }
    // Marks all empty required fields together, then moves the focus to the first. With the name
    // "Recap" and a blank body, `missing` is ["body"] and the instructions get the focus. The
    // description may stay empty.
    setMissing((["name", "body"] as const).filter((field) => input[field] === ""))
    if (input.name === "") return nameRef.current?.focus()
    if (input.body === "") return bodyRef.current?.focus()
    setRefusal(null)
    // The first handler serves a dialog that is still open, the second one that was closed while
    // waiting. `values` is the draft as it was at submit, so the second clears the stored draft
    // only if it is unchanged: after "Recap" was sent and edited to "Recap 2", the edit is kept.
    onCreate(
      input,
      dialog.start(
        (message) => (message === null ? close() : setRefusal(message)),
        (message) => {
          // The user may have opened the dialog again and typed on.
          if (message === null) setValues((held) => (Equal.equals(held, values) ? null : held))
          else showToast({ variant: "error", title: "Couldn't create the skill", description: message })
        },
      ),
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
        <Button
          type="button"
          variant="ghost"
          disabled={dialog.pending}
          onClick={() => (Object.values(values).some((value) => value.trim()) ? askToDiscard(true) : close())}
        >
          Cancel
        </Button>
        <Button type="submit" disabled={dialog.pending}>
          Create
        </Button>
      </DialogFooter>
      <DiscardDraftDialog open={isDiscardAsked} onOpenChange={askToDiscard} onConfirm={close} />
    </form>
  )
}

export const CreateSkillDialog = (props: Props) => {
  // `isClosable` lets the user close the dialog while the create is pending, which is why the form
  // passes `start` a second handler. The shell closes through the pending dialog, whereas the form
  // gets the caller's `onOpenChange` through `props` and closes directly.
  const dialog = usePendingDialog(props.open, props.onOpenChange, { isClosable: true })
  return (
    <SkillDialog
      open={props.open}
      onOpenChange={dialog.onOpenChange}
      title="Create a skill"
      description={`Give ${PRODUCT_NAME} a named set of instructions it can follow on demand.`}
      className="sm:max-w-140"
      onCloseAutoFocus={focusPage}
    >
      <CreateSkillForm {...props} dialog={dialog} />
    </SkillDialog>
  )
}
