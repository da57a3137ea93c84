import { useAtomRefresh } from "@effect/atom-react"
import { useRef, useState } from "react"
import { currentUserAtom } from "#web/account/current-user.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { isOutcomeUnknown } from "#web/api/client/failures.ts"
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
  /** The answer to an accept was lost, so it may have been carried out. */
  const mayHaveAccepted = useRef(false)

  const sendAccept = async (): Promise<void> => {
    getAnalytics().trackEvent("invitation.accept_clicked")
    onAcceptSent?.()
    setPhase({ kind: "accepting" })
    const result = await run(token)
    if (!result.ok) {
      const failure = acceptFailureState(result.error)
      const isUsed = failure.kind === "gate" && failure.state.kind === "dormant" && failure.state.status === "accepted"
      if (isUsed && mayHaveAccepted.current) {
        refreshUser()
        return setPhase({ kind: "gate", state: { kind: "member" } })
      }
      mayHaveAccepted.current ||= isOutcomeUnknown(result.error)
      onAcceptRefused?.()
      return setPhase(failure)
    }
    const { invitationId, mergeRunId } = result.value
    refreshUser()
    if (mergeRunId !== undefined) storeMergeRun(token, mergeRunId, invitationId)
    setPhase({ kind: "accepted", ...result.value })
  }

  return { phase, setPhase, sendAccept }
}
