import { Dialog, DialogContent, DialogHeader, DialogTitle } from "#design-system/dialogs/dialog.tsx"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { InviteForm, useInviteDraft } from "./invite-form.tsx"

interface Props {
  readonly provider: ChatProvider
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
}

/** Escape keeps the search and the choice for the next opening; "Cancel" doesn't. */
export const InviteBotDialog = ({ provider, open, onOpenChange }: Props) => {
  const draft = useInviteDraft(provider)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent aria-describedby={undefined} className="sm:max-w-md">
        <DialogHeader>
          <DialogTitle className="font-semibold">Invite Orvo to a channel</DialogTitle>
        </DialogHeader>
        <InviteForm draft={draft} productName="Orvo" listsAddedLast onDone={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}
