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
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { memberMergeRunQuery } from "../membership.ts"
import { returnFocusTo } from "../return-focus.ts"
import { dataMoveErrorText, dataMoveStatusText } from "./data-move-texts.ts"
import type { MemberDialogProps } from "./remove-member-dialog.tsx"

const DataMoveStatus = ({ userId, name }: Pick<MemberDialogProps, "name" | "userId">) => {
  const { data: run, error, isLoading } = useQuery(memberMergeRunQuery(userId))
  if (isLoading) return <Spinner size="sm" label="Checking data move" />
  if (!run) {
    const text = dataMoveErrorText(error, name)
    return text ? <p>{text}</p> : <FieldNote isError>Couldn't load this right now. Try again.</FieldNote>
  }
  return (
    <>
      <p>{dataMoveStatusText(run, name)}</p>
      {run.lastFailureReason && (
        <p className="mt-2 wrap-anywhere">What went wrong last time: {run.lastFailureReason}</p>
      )}
    </>
  )
}

export const DataMoveDialog = ({ userId, name, trigger, ...state }: MemberDialogProps) => (
  <Dialog {...state}>
    <DialogContent
      className="sm:max-w-[420px]"
      showCloseButton={false}
      onCloseAutoFocus={(event) => returnFocusTo(event, trigger.current)}
    >
      <DialogHeader className="pr-0">
        <DialogTitle className="font-semibold">Moving {name}'s data into the team</DialogTitle>
        <DialogDescription asChild>
          <div aria-live="polite" className="min-h-10">
            <DataMoveStatus userId={userId} name={name} />
          </div>
        </DialogDescription>
      </DialogHeader>
      <DialogFooter>
        <DialogClose>
          <Button variant="outline">Close</Button>
        </DialogClose>
      </DialogFooter>
    </DialogContent>
  </Dialog>
)
