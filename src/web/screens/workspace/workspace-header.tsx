import { RegistryContext } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { use, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { RenameDialog } from "#design-system/dialogs/rename-dialog.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Breadcrumbs } from "#design-system/layout/breadcrumbs.tsx"
import { DeleteMenuItem } from "#design-system/menus/delete-menu-item.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import type { WorkspaceWire } from "#web/api/workspaces/workspace.ts"
import { NEW_THREAD_PATH } from "#web/base/app-paths.ts"
import { SourcesToggle } from "#web/base/layout/sources-toggle.tsx"
import { logRejection } from "#web/base/log-rejection.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import { moveKeptDraft } from "#web/conversation/composer/kept-draft.ts"
import { CallEntry } from "#web/meetings/capture/call-entry.tsx"
import { DeleteWorkspaceDialog } from "#web/threads/workspaces/delete-workspace-dialog.tsx"
import { useRenameWorkspace } from "#web/threads/workspaces/use-rename-workspace.ts"
import { useWorkspaceMutations } from "#web/threads/workspaces/use-workspace-mutations.ts"

const SOURCES_TOOLTIP_DELAY_MS = 300

type Workspace = Pick<WorkspaceWire, "id" | "name">

const WorkspaceActions = ({ workspace, onDeleting }: Pick<WorkspaceHeaderProps, "onDeleting" | "workspace">) => {
  const { id, name } = workspace
  const registry = use(RegistryContext)
  const navigate = useNavigate()
  const isMounted = useIsMounted()
  const { showToast } = useGlobalToast()
  const { remove } = useWorkspaceMutations()
  const rename = useRenameWorkspace()
  const [openDialog, setOpenDialog] = useState<"rename" | "delete" | null>(null)

  const deletion = useWrite(() => remove(id), {
    failureToast: "Delete failed",
    onSuccess: () => {
      const hasDraft = moveKeptDraft(registry, `/workspaces/${id}`, NEW_THREAD_PATH)
      showToast({
        title: "Workspace deleted",
        description: hasDraft && "What you wrote there is waiting in a new thread.",
      })
      if (isMounted()) logRejection(navigate({ to: "/home", replace: true }))
    },
  })
  const confirmDelete = async () => {
    setOpenDialog(null)
    onDeleting(true)
    if (!(await deletion.run()).ok) onDeleting(false)
  }

  return (
    <>
      <DropdownMenu modal={false}>
        <DropdownMenuTrigger asChild aria-label="Workspace actions">
          <Button variant="ghost" size="icon" className="text-muted-foreground">
            <Icon icon="ph:dots-three" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start" className="min-w-50">
          <DropdownMenuItem onSelect={runAfterMenuCloses(() => setOpenDialog("rename"))}>
            <Icon icon="ph:pencil-simple" />
            Rename
          </DropdownMenuItem>
          <DeleteMenuItem onSelect={() => setOpenDialog("delete")}>Delete workspace</DeleteMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <RenameDialog
        open={openDialog === "rename"}
        onOpenChange={() => setOpenDialog(null)}
        entityLabel="Workspace"
        currentName={name}
        onConfirm={(newName) => void rename({ id, name: newName })}
      />
      <DeleteWorkspaceDialog
        open={openDialog === "delete"}
        onOpenChange={() => setOpenDialog(null)}
        onConfirm={() => void confirmDelete()}
      />
    </>
  )
}

export interface WorkspaceHeaderProps {
  readonly workspace: Workspace
  /** Called with false when the deletion has failed. */
  readonly onDeleting: (isDeleting: boolean) => void
  readonly isRailOpen: boolean
  readonly onToggleRail: () => void
}

export const WorkspaceHeader = ({ workspace, onDeleting, isRailOpen, onToggleRail }: WorkspaceHeaderProps) => (
  <header className="flex h-14 shrink-0 items-center gap-1 border-b border-border-subtle px-5 md:px-6">
    <Breadcrumbs items={[{ label: workspace.name || "Workspace", active: true }]} />
    <WorkspaceActions workspace={workspace} onDeleting={onDeleting} />
    <div className="ml-auto flex items-center gap-2">
      <CallEntry context={{ kind: "workspace", workspaceId: workspace.id }} />
      <Tooltip delayDuration={SOURCES_TOOLTIP_DELAY_MS}>
        <TooltipTrigger asChild>
          <SourcesToggle open={isRailOpen} onClick={onToggleRail} />
        </TooltipTrigger>
        <TooltipContent side="bottom">Sources</TooltipContent>
      </Tooltip>
    </div>
  </header>
)
