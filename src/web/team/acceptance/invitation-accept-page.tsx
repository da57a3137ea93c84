import { useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { ConfirmDialog } from "#design-system/dialogs/confirm-dialog.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { useCurrentUser } from "#web/account/current-user.ts"
import { ActionRow, StatusPage } from "#web/account/status-page.tsx"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import type { InvitationPreview } from "#web/api/team/invitation.ts"
import { InvitationsInviteeGroup } from "#web/api/team/invitations-invitee-group.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { InvitationAcceptedView } from "../merge-run/invitation-accepted-view.tsx"
import { MergeRefusedView } from "../merge-run/merge-refused-view.tsx"
import { returnFocusTo } from "../return-focus.ts"
import { InvitationGateView } from "./invitation-gate-view.tsx"
import { declineFailureState, IDLE_INVITATION_PHASE } from "./invitation-phase.ts"
import {
  CONTENT_PACKAGE_ICON,
  InvitationNotice,
  InvitationStatementRows,
  ORGANIZATION_ICON,
  type Statement,
  VISIBILITY_ICON,
} from "./invitation-statements.tsx"
import { clearPendingInviteAccept, forgetPendingInviteToken } from "./pending-invite.ts"
import { RefusalLine } from "./refusal-line.tsx"
import { useAcceptAfterTerms } from "./use-accept-after-terms.ts"

interface Props {
  readonly token: string
  readonly preview: InvitationPreview
  readonly accountHoldsContent: boolean
  readonly isReinstatement: boolean
}

const CONTENT_STATEMENT: Statement = {
  icon: CONTENT_PACKAGE_ICON,
  title: "Everything you've built comes with you.",
  subtitle: "Your threads, documents, recordings, skills, and what Orvo knows about your work all move with you.",
}

const Consequences = ({ preview, accountHoldsContent }: Pick<Props, "accountHoldsContent" | "preview">) => {
  const { organizationName, ownershipStatement, visibilityStatement } = preview
  const address = useCurrentUser()?.email ?? "the address you're signed in with"
  const rows = [
    {
      icon: ORGANIZATION_ICON,
      title: ownershipStatement,
      subtitle: `${organizationName} pays for it, controls it, and keeps it if you leave.`,
    },
    {
      icon: VISIBILITY_ICON,
      title: visibilityStatement,
      subtitle: "Your admin can see how much you use Orvo, never what's in it.",
    },
  ]
  return (
    <>
      <InvitationStatementRows rows={accountHoldsContent ? [...rows, CONTENT_STATEMENT] : rows} />
      <InvitationNotice title="Before you accept">
        {accountHoldsContent
          ? "Accepting is one-way — you can't move back to an individual account later."
          : `This invitation is for ${address}. If you've been using Orvo with a different email, that account stays separate — nothing from it moves here. If you leave ${organizationName}, your work stays with them.`}
      </InvitationNotice>
    </>
  )
}

interface DeclineDialogProps {
  readonly open: boolean
  readonly isDeclining: boolean
  readonly onClose: () => void
  readonly onConfirm: () => void
  readonly opener: () => HTMLElement | null
}

const DeclineInvitationDialog = ({ open, isDeclining, onClose, onConfirm, opener }: DeclineDialogProps) => (
  <ConfirmDialog
    open={open}
    onOpenChange={() => {
      getAnalytics().trackEvent("invitation.decline_cancelled")
      onClose()
    }}
    heading="Decline this invitation?"
    body="Nothing about your account changes. This link won't work again, but your admin can invite you again anytime."
    confirmLabel={isDeclining ? "Declining…" : "Decline invitation"}
    isPending={isDeclining}
    onConfirm={onConfirm}
    onCloseAutoFocus={(event) => returnFocusTo(event, opener())}
  />
)

const declineInvitation = (token: string) =>
  ApiClient.mutation(InvitationsInviteeGroup, "declineInvitation")({ payload: { token } })

export const InvitationAcceptPage = ({ token, preview, accountHoldsContent, isReinstatement }: Props) => {
  const { organizationName } = preview
  const email = useCurrentUser()?.email
  const { phase, setPhase, pressAccept, isCheckingTerms, isJoining } = useAcceptAfterTerms(token)
  const { run: sendDecline } = useWrite(declineInvitation)
  const [isAskingToDecline, setAskingToDecline] = useState(false)
  const declineButton = useRef<HTMLButtonElement>(null)

  const askToDecline = () => {
    clearPendingInviteAccept(token)
    setPhase(IDLE_INVITATION_PHASE)
    setAskingToDecline(true)
  }
  const decline = async () => {
    setPhase({ kind: "declining" })
    const result = await sendDecline(token)
    setAskingToDecline(false)
    if (result.ok) forgetPendingInviteToken(token)
    setPhase(
      result.ok ? { kind: "gate", state: { kind: "dormant", status: "declined" } } : declineFailureState(result.error),
    )
  }

  if (isJoining) return <Spinner size="lg" label={`Joining ${organizationName}`} />
  if (phase.kind === "accepted") return <InvitationAcceptedView phase={phase} organizationName={organizationName} />
  if (phase.kind === "gate") return <InvitationGateView state={phase.state} organizationName={organizationName} />
  if (phase.kind === "mergeRefused") {
    return (
      <MergeRefusedView organizationName={organizationName}>
        <Button onClick={pressAccept}>Try again</Button>
      </MergeRefusedView>
    )
  }

  const isBusy = phase.kind === "accepting" || phase.kind === "declining"
  return (
    <StatusPage
      heading={`Accept the invitation to ${organizationName}?`}
      body={email && `Accepting as ${email}.`}
      quietBody
    >
      {!isReinstatement && <Consequences preview={preview} accountHoldsContent={accountHoldsContent} />}
      <ActionRow className={isReinstatement ? "mt-0" : "max-w-none"}>
        <Button ref={declineButton} variant="outline" disabled={isBusy} onClick={askToDecline}>
          Decline
        </Button>
        <Button disabled={isBusy || isCheckingTerms} onClick={pressAccept}>
          {phase.kind === "accepting" ? "Accepting…" : "Accept invitation"}
        </Button>
      </ActionRow>
      <RefusalLine phase={phase} />
      <DeclineInvitationDialog
        open={isAskingToDecline}
        isDeclining={phase.kind === "declining"}
        onClose={() => setAskingToDecline(false)}
        onConfirm={() => void decline()}
        opener={() => declineButton.current}
      />
    </StatusPage>
  )
}
