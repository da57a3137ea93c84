import { type SyntheticEvent, useEffect, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#design-system/dialogs/dialog.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Input } from "#design-system/fields/input.tsx"
import { ListItem } from "#design-system/lists/list-item.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { canSaveMove, isSelected, moveOptions, type MoveSelection, selectionOf } from "./move-thread-rules.ts"
import { NoWorkspaceOptionRow, WorkspaceOptionRow } from "./workspace-option-row.tsx"
import { useWorkspaceMutations } from "./use-workspace-mutations.ts"
import { useWorkspacesList } from "./workspaces-list.ts"

const MAX_NAME_LENGTH = 500

interface ChoiceProps {
  readonly currentWorkspaceId: string | null
  readonly selection: MoveSelection
  readonly onSelect: (selection: MoveSelection) => void
}

const WorkspaceOptions = ({
  searchText,
  currentWorkspaceId,
  selection,
  onSelect,
}: ChoiceProps & { readonly searchText: string }) => {
  const { data, loading, error, refetch } = useWorkspacesList()
  const options = moveOptions(data?.items ?? [], currentWorkspaceId, searchText)
  const stateOf = (id: string | null) => ({
    selected: isSelected(selection, id),
    isCurrent: id === currentWorkspaceId,
    onSelect: () => onSelect(selectionOf(id)),
  })
  return (
    <div className="flex h-47 flex-col gap-0.5 overflow-y-auto">
      <div role="radiogroup" aria-label="Workspace" aria-busy={loading} className="flex flex-col gap-0.5">
        {options.map((workspace) =>
          workspace ? (
            <WorkspaceOptionRow key={workspace.id} name={workspace.name} {...stateOf(workspace.id)} />
          ) : (
            <NoWorkspaceOptionRow key="none" {...stateOf(null)} />
          ),
        )}
      </div>
      {data && options.length === 0 && (
        <output className="m-auto px-3 text-center type-helper whitespace-pre-wrap wrap-anywhere text-muted-foreground">
          {`No workspaces match "${searchText}".`}
        </output>
      )}
      {error && (
        <FailureNotice className="mt-2" onRetry={refetch}>
          {error.message}
        </FailureNotice>
      )}
    </div>
  )
}

const NewWorkspace = ({ currentWorkspaceId, selection, onSelect }: ChoiceProps) => {
  const nameField = useRef<HTMLInputElement>(null)
  const isCreating = selection.kind === "create-new"
  useEffect(() => {
    if (isCreating) nameField.current?.focus()
  }, [isCreating])

  if (!isCreating) {
    return (
      <ListItem
        className="px-3"
        icon={<Icon icon="ph:plus" />}
        onClick={() => onSelect({ kind: "create-new", name: "" })}
      >
        Create new Workspace
      </ListItem>
    )
  }
  return (
    <Input
      ref={nameField}
      aria-label="New workspace name"
      placeholder="Enter workspace name"
      autoComplete="off"
      maxLength={MAX_NAME_LENGTH}
      value={selection.name}
      onChange={({ target }) => onSelect({ kind: "create-new", name: target.value })}
      leading={<Icon icon="ph:folder" className="text-muted-foreground" />}
      trailing={
        <Button
          type="button"
          variant="ghost"
          size="icon-sm"
          aria-label="Cancel new workspace"
          onClick={() => onSelect(selectionOf(currentWorkspaceId))}
        >
          <Icon icon="ph:x" />
        </Button>
      }
    />
  )
}

interface MoveThreadDialogProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  readonly threadName: string
  readonly currentWorkspaceId: string | null
  /** Null removes the thread from its workspace. After a rejection the dialog stays open; the caller shows the error. */
  readonly onMove: (workspaceId: string | null) => Promise<unknown>
  readonly onMoved?: ((workspaceId: string | null) => void) | undefined
  readonly onCloseAutoFocus?: ((event: Event) => void) | undefined
}

const freshDraft = (currentWorkspaceId: string | null) => ({
  searchText: "",
  selection: selectionOf(currentWorkspaceId),
  isSaving: false,
})

/** It starts over whenever the dialog opens, or the thread's workspace changes while it is open. */
const useDraft = (open: boolean, currentWorkspaceId: string | null) => {
  const [draft, setDraft] = useState(() => freshDraft(currentWorkspaceId))
  const startsFrom = open && currentWorkspaceId
  const [startedFrom, setStartedFrom] = useState(startsFrom)
  if (startsFrom !== startedFrom) {
    setStartedFrom(startsFrom)
    if (open) setDraft(freshDraft(currentWorkspaceId))
  }
  return [draft, (change: Partial<typeof draft>) => setDraft((last) => ({ ...last, ...change }))] as const
}

export const MoveThreadDialog = (props: MoveThreadDialogProps) => {
  const { open, onOpenChange, threadName, currentWorkspaceId, onMove, onMoved, onCloseAutoFocus } = props
  const [{ searchText, selection, isSaving }, change] = useDraft(open, currentWorkspaceId)
  const { create } = useWorkspaceMutations()
  const canSave = !isSaving && canSaveMove(selection, currentWorkspaceId)
  const choice = { currentWorkspaceId, selection, onSelect: (next: MoveSelection) => change({ selection: next }) }

  const resolveTarget = async (): Promise<string | null> => {
    if (selection.kind !== "create-new") return selection.kind === "workspace" ? selection.id : null
    const { id } = await create({ name: selection.name.trim(), source: "manual", skipDefaultThread: true })
    // Selected at once: if the move fails, the next try must not create a second one.
    change({ selection: selectionOf(id) })
    return id
  }

  const save = async (event: SyntheticEvent) => {
    event.preventDefault()
    event.stopPropagation() // React would carry it through the portal to a form around the dialog's owner.
    if (!canSave) return
    change({ isSaving: true })
    try {
      const target = await resolveTarget()
      await onMove(target)
      onMoved?.(target)
      onOpenChange(false)
    } catch {
      // The dialog stays as it was, ready for another try.
      change({ isSaving: false })
    }
  }

  const leaveCreateMode = (event: KeyboardEvent) => {
    if (selection.kind !== "create-new" || isSaving) return
    event.preventDefault()
    change({ selection: selectionOf(currentWorkspaceId) })
  }

  return (
    <Dialog open={open} onOpenChange={(next) => !isSaving && onOpenChange(next)}>
      <DialogContent onEscapeKeyDown={leaveCreateMode} onCloseAutoFocus={onCloseAutoFocus}>
        <DialogHeader>
          <DialogTitle className="font-semibold">Move Thread</DialogTitle>
          <DialogDescription className="wrap-anywhere">
            {`Select a Workspace to move '${threadName}'. A thread can only be in one Workspace at a time.`}
          </DialogDescription>
        </DialogHeader>
        <TextField
          type="search"
          label="Search Workspaces"
          hideLabel
          placeholder="Search Workspaces..."
          value={searchText}
          onChange={({ target }) => change({ searchText: target.value })}
        />
        <form className="-mt-1 flex flex-col gap-2" onSubmit={save}>
          <WorkspaceOptions searchText={searchText} {...choice} />
          <div className="border-t border-border-subtle pt-2">
            <NewWorkspace {...choice} />
          </div>
          <DialogFooter className="mt-4">
            <DialogClose>
              <Button variant="ghost" disabled={isSaving}>
                Cancel
              </Button>
            </DialogClose>
            <Button type="submit" disabled={!canSave}>
              {isSaving ? "Saving..." : "Save changes"}
            </Button>
          </DialogFooter>
        </form>
      </DialogContent>
    </Dialog>
  )
}
