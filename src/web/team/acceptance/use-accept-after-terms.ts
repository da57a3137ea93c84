import { useAtomRefresh } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useState } from "react"
import { termsStatusAtom } from "#web/account/terms-status.ts"
import { useTermsStatus } from "#web/account/terms.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import {
  clearPendingInviteAccept,
  hasFreshPendingAccept,
  INVITE_PATH,
  storePendingInviteAccept,
} from "./pending-invite.ts"
import { useInvitationAccept } from "./use-invitation-accept.ts"

/** `useInvitationAccept` behind the terms: a press that leads to the terms page is carried out on the way back. */
export const useAcceptAfterTerms = (token: string) => {
  const { phase, setPhase, sendAccept } = useInvitationAccept(token)
  const terms = useTermsStatus()
  const refreshTerms = useAtomRefresh(termsStatusAtom)
  const navigate = useNavigate()
  const [carryOver, setCarryOver] = useState(() => hasFreshPendingAccept(token))
  const [autoAccepting, setAutoAccepting] = useState(false)
  const hasAcceptedTerms = terms.accepted && terms.error === null

  const dropCarryOver = () => {
    clearPendingInviteAccept(token)
    setCarryOver(false)
  }

  const pressAccept = (): void => {
    if (terms.error !== null) {
      refreshTerms()
      setPhase({ kind: "refused", message: "Couldn't check your terms acceptance. Try again." })
    } else if (terms.accepted) {
      dropCarryOver()
      setAutoAccepting(false)
      void sendAccept()
    } else {
      storePendingInviteAccept(token)
      logRejection(navigate({ to: "/terms", search: { returnTo: INVITE_PATH } }))
    }
  }

  const finishCarryOver = useEffectEvent(() => {
    dropCarryOver()
    if (!hasAcceptedTerms) return
    setAutoAccepting(true)
    void sendAccept()
  })
  const isCarrying = carryOver && phase.kind === "idle"
  const isDue = isCarrying && !terms.isLoading
  useEffect(() => {
    if (!isDue) return
    // On a timer, so that an effect that React runs twice sends one request.
    const timer = setTimeout(() => finishCarryOver(), 0)
    return () => clearTimeout(timer)
  }, [isDue])

  return {
    phase,
    setPhase,
    pressAccept,
    isCheckingTerms: terms.isLoading,
    /** The invitee has answered already, so the question isn't shown again. */
    isJoining: (isCarrying && (terms.isLoading || hasAcceptedTerms)) || (autoAccepting && phase.kind === "accepting"),
  }
}
