import { type ReactNode, useState } from "react"
import { DeleteMenuItem } from "#design-system/menus/delete-menu-item.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { DropdownMenuItem } from "#design-system/menus/dropdown-menu.tsx"
import type { LibraryEntry } from "#web/api/library/library-entry.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { ActionsMenu, RenameItem } from "../artifacts/actions-menu.tsx"
import type { ArtifactDialogKind } from "../artifacts/artifact-dialogs.tsx"
import {
  type EntryMenuSurface,
  useLibraryEntryActions,
  useLibraryEntryPin,
} from "../entries/use-library-entry-actions.tsx"

const RenameEntryDialog = dialogOnDemand(async () => (await import("./entry-dialogs.tsx")).RenameEntryDialog)
const DeleteEntryDialog = dialogOnDemand(async () => (await import("./entry-dialogs.tsx")).DeleteEntryDialog)

export interface LibraryEntryMenuProps {
  readonly entry: LibraryEntry
  readonly surface: EntryMenuSurface
  /** For a view that shows the entry, which then has to close. */
  readonly onDeleted?: (() => void) | undefined
  readonly extraItems?: ReactNode
}

interface PartProps extends LibraryEntryMenuProps {
  readonly setDialog: (dialog: ArtifactDialogKind | "closed") => void
}

// The write hooks are in the items and dialogs, so that a long list of closed menus doesn't run them.

const Items = ({ entry, surface, extraItems, setDialog }: PartProps) => {
  const { togglePin } = useLibraryEntryPin()
  const { duplicate } = useLibraryEntryActions()
  const { ownedByViewer, pinned, ref } = entry
  return (
    <>
      <DropdownMenuItem onSelect={() => togglePin(entry, surface)}>
        <Icon icon={pinned ? "ph:push-pin-slash" : "ph:push-pin"} />
        {pinned ? "Unpin" : "Pin"}
      </DropdownMenuItem>
      {ownedByViewer && ref.type !== "call_artifact" && <RenameItem onSelect={() => setDialog("rename")} />}
      {ref.type === "artifact" && (
        <DropdownMenuItem onSelect={() => duplicate(entry)}>
          <Icon icon="ph:copy" />
          Duplicate
        </DropdownMenuItem>
      )}
      {extraItems}
      {ownedByViewer && ref.type !== "agenda" && <DeleteMenuItem onSelect={() => setDialog("delete")} />}
    </>
  )
}

const Dialogs = ({
  entry,
  onDeleted,
  dialog,
  setDialog,
}: PartProps & { readonly dialog: ArtifactDialogKind | "closed" }) => {
  const { remove, rename } = useLibraryEntryActions()
  const shared = { name: entry.name, onOpenChange: (isOpen: boolean) => isOpen || setDialog("closed") }
  return (
    <>
      <RenameEntryDialog {...shared} open={dialog === "rename"} onRename={(name) => rename(entry, name)} />
      <DeleteEntryDialog {...shared} open={dialog === "delete"} onDelete={() => remove(entry, onDeleted)} />
    </>
  )
}

export const LibraryEntryMenu = (props: LibraryEntryMenuProps) => {
  const { entry, surface } = props
  const [dialog, setDialog] = useState<ArtifactDialogKind | "closed">()
  return (
    <>
      <ActionsMenu
        label={`More actions for ${entry.name}`}
        place={surface === "toolbar" || surface === "panel" ? "toolbar" : "row"}
        icon={surface === "pinned" ? "ph:dots-three" : "ph:dots-three-vertical"}
      >
        <Items {...props} setDialog={setDialog} />
      </ActionsMenu>
      {dialog && <Dialogs {...props} dialog={dialog} setDialog={setDialog} />}
    </>
  )
}
