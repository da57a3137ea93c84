import { Button } from "#design-system/controls/button.tsx"
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from "#design-system/dialogs/dialog.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { useResetMyState, useUserStateResetEnabled } from "./use-reset-my-state.ts"

const ResetButton = () => {
  const { isPending, resetState } = useResetMyState()
  return (
    <Dialog>
      <DialogTrigger>
        <Button variant="destructive" aria-label="Reset my state" disabled={isPending}>
          {isPending ? "Resetting…" : "Reset"}
        </Button>
      </DialogTrigger>
      <DialogContent showCloseButton={false} className="gap-6 sm:max-w-105">
        <DialogHeader className="pr-0">
          <DialogTitle className="font-semibold">Are you sure?</DialogTitle>
          <DialogDescription>
            This will permanently delete all your messages, threads, workspaces, and uploaded documents. You will be
            returned to the onboarding flow.
          </DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <DialogClose>
            <Button variant="ghost" aria-label="Cancel reset">
              Cancel
            </Button>
          </DialogClose>
          <DialogClose>
            <Button variant="destructive" aria-label="Confirm reset" disabled={isPending} onClick={() => resetState()}>
              Reset
            </Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

export const DeveloperPane = () => {
  if (!useUserStateResetEnabled()) return null
  return (
    <div>
      <h2 className="type-section">Developer Tools</h2>
      <p className="mt-1 type-helper text-muted-foreground">
        Internal tools for testing. Only visible when enabled via feature flag.
      </p>
      <Card className="mt-6 flex flex-col items-start gap-4 bg-transparent p-4 sm:flex-row sm:items-center sm:gap-8">
        <div className="flex-1">
          <h3 className="type-button">Reset My State</h3>
          <p className="mt-1 type-helper text-pretty text-muted-foreground">
            Delete all your messages, threads, workspaces, and uploaded documents and restart onboarding. This cannot be
            undone.
          </p>
        </div>
        <ResetButton />
      </Card>
    </div>
  )
}
