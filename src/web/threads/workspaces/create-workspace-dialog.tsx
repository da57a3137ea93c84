import { useAtomMount } from "@effect/atom-react"
import { type SyntheticEvent, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#design-system/dialogs/dialog.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { workspacesListQuery } from "./workspaces-list.ts"

export const CREATE_WORKSPACE_FAILED = "Failed to create workspace"

const NAME_MAX_LENGTH = 500

interface FormProps {
  readonly onClose: () => void
  /** Gets the trimmed name, and rejects when the workspace couldn't be created. */
  readonly onCreate: (name: string) => Promise<unknown>
}

/** Mounted anew each time the dialog opens, so no input is kept. */
const CreateWorkspaceForm = ({ onClose, onCreate }: FormProps) => {
  const [name, setName] = useState("")
  const [isBlank, setBlank] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  useAtomMount(workspacesListQuery) // Tells the new workspace if the answer to its creation is lost.
  const creation = useWrite(onCreate, { onSuccess: () => onClose() })

  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    if (creation.isPending) return
    // The button is about to be disabled, which would leave the focus nowhere after a failure.
    field.current?.focus()
    setBlank(name.trim() === "")
    if (name.trim() !== "") void creation.run(name.trim())
  }

  return (
    <form className="flex flex-col gap-6" onSubmit={submit}>
      <TextField
        ref={field}
        label="Name"
        placeholder="Enter workspace name"
        autoComplete="off"
        maxLength={NAME_MAX_LENGTH}
        value={name}
        error={isBlank ? "Name is required" : creation.error !== null && CREATE_WORKSPACE_FAILED}
        onChange={({ target }) => {
          setName(target.value)
          setBlank(false)
        }}
        // A browser doesn't submit a form whose button is disabled, and a blank name must still get its message.
        onKeyDown={(event) => event.key === "Enter" && name.trim() === "" && submit(event)}
      />
      <DialogFooter>
        <Button type="button" variant="ghost" disabled={creation.isPending} onClick={() => onClose()}>
          Cancel
        </Button>
        <Button type="submit" disabled={creation.isPending || name.trim() === ""}>
          {creation.isPending ? "Creating..." : "Create"}
        </Button>
      </DialogFooter>
    </form>
  )
}

export const CreateWorkspaceDialog = ({ open, ...form }: FormProps & { readonly open: boolean }) => (
  <Dialog open={open} onOpenChange={() => form.onClose()}>
    <DialogContent className="sm:max-w-[420px]">
      <DialogHeader>
        <DialogTitle className="font-semibold">New workspace</DialogTitle>
        <DialogDescription>Create a workspace to organize threads and sources.</DialogDescription>
      </DialogHeader>
      <CreateWorkspaceForm {...form} />
    </DialogContent>
  </Dialog>
)
