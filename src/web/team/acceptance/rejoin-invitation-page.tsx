import { Button } from "#design-system/controls/button.tsx"
import { useCurrentUser } from "#web/account/current-user.ts"
import { ActionRow, StatusPage } from "#web/account/status-page.tsx"
import { InvitationAcceptedPage, InvitationAcceptedView } from "../merge-run/invitation-accepted-view.tsx"
import { InvitationGateView } from "./invitation-gate-view.tsx"
import { RefusalLine } from "./refusal-line.tsx"
import { useInvitationAccept } from "./use-invitation-accept.ts"

interface Props {
  readonly token: string
  readonly organizationName: string
  readonly onAcceptSent: () => void
  readonly onAcceptRefused: () => void
}

/** For a user whose access has ended. Accepting is the one request that the backend still takes from them. */
export const RejoinInvitationPage = ({ token, organizationName, onAcceptSent, onAcceptRefused }: Props) => {
  const { phase, sendAccept } = useInvitationAccept(token, onAcceptSent, onAcceptRefused)
  const hasAccess = useCurrentUser() !== null

  if (phase.kind === "gate") return <InvitationGateView state={phase.state} organizationName={organizationName} />
  if (phase.kind === "accepted") {
    return hasAccess ? (
      <InvitationAcceptedView phase={phase} organizationName={organizationName} />
    ) : (
      <InvitationAcceptedPage outcome={phase.outcome} organizationName={organizationName} />
    )
  }
  return (
    <StatusPage heading={`Rejoin ${organizationName}`} body="Your work is still with the team." quietBody>
      <ActionRow className="mt-0">
        <Button disabled={phase.kind === "accepting"} onClick={() => void sendAccept()}>
          {phase.kind === "accepting" ? "Accepting…" : "Accept invitation"}
        </Button>
      </ActionRow>
      <RefusalLine phase={phase} />
    </StatusPage>
  )
}
