import { type SubmitEvent, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { renameOrganizationMutation } from "../membership.ts"
import { taggedErrorMessage } from "#web/base/tagged-error-message.ts"

interface Props {
  readonly storedName: string
  readonly reread: () => void
}

export const OrganizationNameForm = ({ storedName, reread }: Props) => {
  const [edited, setEdited] = useState<string | null>(null)
  const [savedName, setSavedName] = useState<string | null>(null)
  if (edited === storedName) setEdited(null)
  const value = edited ?? storedName
  const { clearError, error, isPending, run } = useWrite(
    (name: string) => renameOrganizationMutation({ payload: { name } }),
    {
      reread,
      onSuccess: (_, name) => {
        // What was typed while the request ran is kept.
        setEdited((held) => (held === null || held === name ? name.trim() : held))
        setSavedName(name.trim())
      },
    },
  )
  const fieldError = taggedErrorMessage(error, ["OrganizationNameRejected"])

  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    if (isPending) return
    setSavedName(null)
    void run(value)
  }

  return (
    <form className="flex max-w-md flex-col gap-4" onSubmit={submit}>
      <TextField
        label="Organization name"
        autoComplete="organization"
        value={value}
        error={fieldError}
        onChange={({ target }) => {
          setEdited(target.value)
          setSavedName(null)
          clearError()
        }}
      />
      {error !== null && fieldError === null && (
        <FieldNote isError>
          {taggedErrorMessage(error, ["InsufficientRole"]) ?? "Couldn't save the name. Try again."}
        </FieldNote>
      )}
      <div className="flex items-center gap-3">
        <Button type="submit" disabled={isPending}>
          {isPending ? "Saving…" : "Save"}
        </Button>
        <output className="type-helper text-muted-foreground">{savedName === value && "Name saved."}</output>
      </div>
    </form>
  )
}
