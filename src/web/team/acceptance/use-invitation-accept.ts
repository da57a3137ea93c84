import { useAtomRefresh } from "@effect/atom-react"
import { useState } from "react"
import { currentUserAtom } from "#web/account/current-user.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { InvitationsAcceptGroup } from "#web/api/team/invitations-accept-group.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { storeMergeRun } from "../merge-run/stored-merge-run.ts"
import { acceptFailureState, IDLE_INVITATION_PHASE } from "./invitation-phase.ts"

const acceptInvitation = (token: string) =>
  ApiClient.mutation(InvitationsAcceptGroup, "acceptInvitation")({ payload: { token } })

export const useInvitationAccept = (token: string, onAcceptSent?: () => void, onAcceptRefused?: () => void) => {
  const [phase, setPhase] = useState(IDLE_INVITATION_PHASE)
  const refreshUser = useAtomRefresh(currentUserAtom)
  const { run } = useWrite(acceptInvitation)

  const sendAccept = async (): Promise<void> => {
    getAnalytics().trackEvent("invitation.accept_clicked")
    onAcceptSent?.()
    setPhase({ kind: "accepting" })
    const result = await run(token)
    if (!result.ok) {
      onAcceptRefused?.()
      return setPhase(acceptFailureState(result.error))
    }
    const { invitationId, mergeRunId } = result.value
    refreshUser()
    if (mergeRunId !== undefined) storeMergeRun(token, mergeRunId, invitationId)
    setPhase({ kind: "accepted", ...result.value })
  }

  return { phase, setPhase, sendAccept }
}
