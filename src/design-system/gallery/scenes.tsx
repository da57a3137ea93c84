import { useEffect } from "react"
import { Button } from "../controls/button.tsx"
import { ConfirmDialog, deleteConfirmHeading } from "../dialogs/confirm-dialog.tsx"
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "../menus/dropdown-menu.tsx"
import { Icon } from "../icons/icon.tsx"
import { RenameDialog } from "../dialogs/rename-dialog.tsx"
import { ToastAction } from "../toasts/toast.tsx"
import { type ToastRequest, useGlobalToast } from "../toasts/use-global-toast.ts"
import { ThreadMenuItems } from "./menus.tsx"

export const THREAD_NAME = "Pellowby renewal terms"
export const DELETE_WARNING = "This deletes the thread for you. What it created stays in Artifacts."

const stayOpen = () => {}

const StandingToast = ({ request }: { readonly request: ToastRequest }) => {
  const { showToast } = useGlobalToast()
  useEffect(() => showToast({ ...request, duration: Infinity }), [showToast, request])
  return null
}

const TOASTS = {
  undo: { title: "Thread deleted", action: <ToastAction altText="Undo deleting the thread">Undo</ToastAction> },
  error: {
    variant: "error",
    title: "Couldn't send the summary",
    description: "It is saved in the thread. Try again in a moment.",
  },
  info: { variant: "info", title: "Orvo can't hear you", description: "Allow the microphone in the system settings." },
} satisfies Record<string, ToastRequest>

/** Menus, dialogs and toasts are positioned in the window, so each of these is shown open in an iframe of its own. */
export const SCENES = {
  Menu: (
    <DropdownMenu open modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="active" size="icon" aria-label="Thread actions" className="mt-6 ml-6">
          <Icon icon="ph:dots-three" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start">
        <ThreadMenuItems isUnfolded />
      </DropdownMenuContent>
    </DropdownMenu>
  ),
  Confirmation: (
    <ConfirmDialog
      open
      onOpenChange={stayOpen}
      onConfirm={stayOpen}
      heading={deleteConfirmHeading(THREAD_NAME)}
      body={DELETE_WARNING}
      confirmLabel="Delete"
    />
  ),
  Renaming: (
    <RenameDialog open onOpenChange={stayOpen} onConfirm={stayOpen} currentName={THREAD_NAME} entityLabel="thread" />
  ),
  "Toast with an action": <StandingToast request={TOASTS.undo} />,
  "Toast of a failure": <StandingToast request={TOASTS.error} />,
  "Toast that informs": <StandingToast request={TOASTS.info} />,
}
