import { Effect } from "effect"
import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { ActionRow, FinePrint, FocusHeadingOnMount, StatusPage } from "#web/account/status-page.tsx"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { OpenAppLink } from "../open-app-link.tsx"
import type { InvitationGate } from "./invitation-phase.ts"
import { InvitationStatusView } from "./invitation-status-views.tsx"
import { INVITE_LOGIN_URL } from "./pending-invite.ts"

/** The pending token stays, so that signing in with the invited address leads back to the invitation. */
const signInAgain = () => Effect.runPromise(getAuthAdapter().clearSessionAndRedirect(INVITE_LOGIN_URL))

const InvitationEmailMismatchPage = ({ invitedEmail, signedInEmail }: InvitationGate & { kind: "mismatch" }) => {
  const [isRedirecting, setRedirecting] = useState(false)
  const switchAccount = useWrite(signInAgain, { onSuccess: () => setRedirecting(true) })
  const isLeaving = switchAccount.isPending || isRedirecting
  return (
    <StatusPage
      heading="This invitation is for a different account"
      body={`It was sent to ${invitedEmail}, but you're signed in as ${signedInEmail}.`}
      quietBody
    >
      <ActionRow className="mt-0">
        <Button disabled={isLeaving} onClick={() => void switchAccount.run()}>
          {isLeaving ? "Signing out…" : "Switch account"}
        </Button>
        <OpenAppLink variant="outline">Back to Orvo</OpenAppLink>
      </ActionRow>
      <FinePrint>If you use Orvo on another email, ask your admin to invite that address instead.</FinePrint>
    </StatusPage>
  )
}

const AlreadyMemberView = ({ organizationName }: { readonly organizationName: string }) => (
  <StatusPage
    heading={`You're already on ${organizationName}.`}
    body="Nothing to do here — your account is already on the team."
    quietBody
  >
    <ActionRow className="mt-0">
      <OpenAppLink>Open Orvo</OpenAppLink>
    </ActionRow>
  </StatusPage>
)

interface Props {
  readonly state: InvitationGate
  readonly organizationName: string
}

export const InvitationGateView = ({ state, organizationName }: Props) => (
  <FocusHeadingOnMount>
    {state.kind === "mismatch" && <InvitationEmailMismatchPage {...state} />}
    {state.kind === "member" && <AlreadyMemberView organizationName={organizationName} />}
    {state.kind === "dormant" && <InvitationStatusView status={state.status} />}
  </FocusHeadingOnMount>
)
