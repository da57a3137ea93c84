import { useEffect } from "react"
import { Spinner } from "#design-system/status/spinner.tsx"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { InvitationPreview } from "#web/api/team/invitation.ts"
import { InvitationAcceptPage } from "./invitation-accept-page.tsx"
import { InvitationGateView } from "./invitation-gate-view.tsx"
import { invitationResolutionAtom } from "./invitation-reads.ts"
import { InvitationCheckErrorView } from "./invitation-status-views.tsx"
import { clearPendingInviteAccept } from "./pending-invite.ts"

export interface InvitationStepProps {
  readonly token: string
  readonly preview: InvitationPreview
}

export const InvitationResolutionStep = ({ token, preview }: InvitationStepProps) => {
  const { data: state, isLoading, isRefreshing, refresh } = useQuery(invitationResolutionAtom(token))
  const isGated = state !== undefined && state.kind !== "ready" && state.kind !== "unavailable"
  useEffect(() => {
    if (isGated) clearPendingInviteAccept(token)
  }, [isGated, token])

  if (isLoading || isRefreshing) return <Spinner size="lg" label="Checking your invitation" />
  if (isGated) return <InvitationGateView state={state} organizationName={preview.organizationName} />
  if (state?.kind !== "ready") return <InvitationCheckErrorView onRetry={refresh} />
  const { resolution } = state
  return (
    <InvitationAcceptPage
      token={token}
      preview={preview}
      isReinstatement={resolution.isReinstatement}
      accountHoldsContent={!resolution.isReinstatement && resolution.accountHoldsContent}
    />
  )
}
