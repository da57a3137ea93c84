import { Button } from "#design-system/controls/button.tsx"
import { useCurrentUser } from "#web/account/current-user.ts"
import { ActionRow, StatusPage } from "#web/account/status-page.tsx"
import { OpenAppLink } from "../open-app-link.tsx"
import type { DormantStatus } from "./invitation-phase.ts"

const STATUS_TEXTS: Record<DormantStatus, { readonly heading: string; readonly body: string }> = {
  accepted: {
    heading: "This link has already been used",
    body: "It was accepted, so there's nothing more to do with it. If that was you, you're already on the team.",
  },
  declined: {
    heading: "This invitation was declined",
    body: "It can't be used anymore. Your admin can send you a new one.",
  },
  revoked: {
    heading: "This invitation is no longer active",
    body: "Nothing on your account has changed. Your admin can send you a new one.",
  },
  expired: { heading: "This invitation has expired", body: "Your admin can send you a new one." },
}

export const InvitationStatusView = ({ status }: { readonly status: DormantStatus }) => {
  const isSignedIn = useCurrentUser() !== null
  return (
    <StatusPage {...STATUS_TEXTS[status]} quietBody>
      {status === "accepted" && isSignedIn && (
        <ActionRow className="mt-0">
          <OpenAppLink>Open Orvo</OpenAppLink>
        </ActionRow>
      )}
    </StatusPage>
  )
}

export const InvalidInvitationView = () => (
  <StatusPage
    heading="This invitation link isn't valid"
    body="The link may be mistyped or incomplete, or the invitation may no longer exist. Ask your admin to send you a new one."
    quietBody
  />
)

export const ReopenInvitationLinkView = () => (
  <StatusPage
    heading="Open your invitation link again"
    body="Open the invitation link from your email once more to continue."
    quietBody
  />
)

interface Retry {
  readonly onRetry: () => void
}

const ErrorView = ({ heading, onRetry }: Retry & { readonly heading: string }) => (
  <StatusPage
    heading={heading}
    body="Something went wrong on our side or with your connection. Your link may still be fine."
    quietBody
  >
    <ActionRow className="mt-0">
      <Button onClick={onRetry}>Try again</Button>
    </ActionRow>
  </StatusPage>
)

export const InvitationLoadErrorView = (props: Retry) => (
  <ErrorView heading="We couldn't load this invitation" {...props} />
)

export const InvitationCheckErrorView = (props: Retry) => (
  <ErrorView heading="We couldn't check this invitation" {...props} />
)
