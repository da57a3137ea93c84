import { useState } from "react"
import { Button } from "../controls/button.tsx"
import { ConfirmDialog, deleteConfirmHeading } from "../dialogs/confirm-dialog.tsx"
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from "../dialogs/dialog.tsx"
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger, runAfterMenuCloses } from "../menus/dropdown-menu.tsx"
import { Popover, PopoverContent, PopoverTrigger } from "../menus/popover.tsx"
import { RenameDialog } from "../dialogs/rename-dialog.tsx"
import { TextField } from "../fields/text-field.tsx"
import { ToastAction } from "../toasts/toast.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "../menus/tooltip.tsx"
import { useGlobalToast } from "../toasts/use-global-toast.ts"
import { RecordingModeField, ThreadMenuItems } from "./menus.tsx"
import { DELETE_WARNING, type SCENES, THREAD_NAME } from "./scenes.tsx"
import { Chapter, Column, IN_A_ROW, Specimen } from "./specimen.tsx"

const ThreadActions = () => {
  const { showToast } = useGlobalToast()
  const [name, setName] = useState(THREAD_NAME)
  const [dialog, setDialog] = useState<"rename" | "delete" | null>(null)
  const close = () => setDialog(null)
  const remove = () => {
    close()
    const undo = () => showToast({ title: "Thread restored" })
    showToast({
      title: "Thread deleted",
      action: (
        <ToastAction altText="Undo deleting the thread" onClick={undo}>
          Undo
        </ToastAction>
      ),
    })
  }
  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button variant="outline">Thread actions</Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          <ThreadMenuItems
            onRename={runAfterMenuCloses(() => setDialog("rename"))}
            onDelete={() => setDialog("delete")}
          />
        </DropdownMenuContent>
      </DropdownMenu>
      <RenameDialog
        open={dialog === "rename"}
        onOpenChange={close}
        currentName={name}
        entityLabel="thread"
        onConfirm={setName}
      />
      <ConfirmDialog
        open={dialog === "delete"}
        onOpenChange={close}
        heading={deleteConfirmHeading(name)}
        body={DELETE_WARNING}
        confirmLabel="Delete"
        onConfirm={remove}
      />
    </>
  )
}

const MeetingDialog = () => {
  const { showToast } = useGlobalToast()
  return (
    <Dialog>
      <DialogTrigger>
        <Button variant="outline">Add to a call</Button>
      </DialogTrigger>
      <DialogContent>
        <DialogHeader>
          <DialogTitle className="font-semibold">Add Orvo to a call</DialogTitle>
          <DialogDescription>Find the meeting and choose how it is recorded.</DialogDescription>
        </DialogHeader>
        <TextField type="search" label="Meeting" placeholder="Search your calendar…" />
        <RecordingModeField />
        <DialogFooter className="mt-2">
          <Tooltip>
            <TooltipTrigger asChild>
              <Button variant="outline" onClick={() => showToast({ title: "Invitation copied" })}>
                Copy invitation
              </Button>
            </TooltipTrigger>
            <TooltipContent>For a call that isn't in your calendar</TooltipContent>
          </Tooltip>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

const ShareHint = () => (
  <Popover>
    <PopoverTrigger asChild>
      <Button variant="outline">Who sees it</Button>
    </PopoverTrigger>
    <PopoverContent aria-label="Who sees it" className="w-64 p-4 type-helper">
      Only you, until you share it with a workspace.
    </PopoverContent>
  </Popover>
)

interface SceneProps {
  readonly name: keyof typeof SCENES
  readonly theme: string
  readonly className: string
}

const Scene = ({ name, theme, className }: SceneProps) => (
  <Specimen title={name} className="items-center overflow-hidden rounded border border-border-subtle">
    {/* oxlint-disable-next-line react/iframe-missing-sandbox -- it is this same page */}
    <iframe
      inert
      title={name}
      src={`?${new URLSearchParams({ theme, scene: name })}`}
      className={`w-full ${className}`}
    />
  </Specimen>
)

export const Layers = ({ theme }: { readonly theme: string }) => (
  <Chapter title="What floats">
    {/* The iframes are wider than their visible part: in a narrow window the dialogs would use their mobile layout. */}
    <div className="col-span-full grid grid-cols-1 gap-x-10 gap-y-8 lg:grid-cols-2">
      <Scene name="Confirmation" theme={theme} className="h-72 sm:min-w-160" />
      <Scene name="Renaming" theme={theme} className="h-72 sm:min-w-160" />
    </div>
    <Scene name="Menu" theme={theme} className="h-77" />
    <Column>
      <Scene name="Toast of a failure" theme={theme} className="h-36.5" />
      <Scene name="Toast with an action" theme={theme} className="h-25" />
    </Column>
    <Column>
      <Scene name="Toast that informs" theme={theme} className="h-36.5" />
      <Specimen title="Try them, by pointer or by keyboard" className={IN_A_ROW}>
        <ThreadActions />
        <MeetingDialog />
        <ShareHint />
      </Specimen>
    </Column>
  </Chapter>
)
