import { ActionRow, FocusHeadingOnMount, StatusPage } from "#web/account/status-page.tsx"
import type { AdmissionOutcome } from "#web/api/team/admission.ts"
import type { AcceptResult } from "#web/api/team/invitation.ts"
import { OpenAppLink } from "../open-app-link.tsx"
import { MergeRunGate } from "./merge-run-gate.tsx"

interface PageProps {
  readonly outcome: AdmissionOutcome
  readonly organizationName: string
}

export const InvitationAcceptedPage = ({ outcome, organizationName }: PageProps) => {
  const ownership = `${organizationName} now owns it, and it's private to you.`
  const body = {
    reinstated: null,
    repointed: ownership,
    merged: (
      <>
        Your threads, documents, recordings and skills are on their way, and they'll appear as they arrive. What Orvo
        has learned is being rebuilt from those calls and documents.
        <span className="mt-3 block type-helper">{ownership}</span>
      </>
    ),
  }[outcome]
  const heading = outcome === "reinstated" ? `Welcome back to ${organizationName}.` : `You're on ${organizationName}.`
  return (
    <FocusHeadingOnMount>
      <StatusPage heading={heading} body={body} quietBody>
        <ActionRow className="mt-0">
          <OpenAppLink>Open Orvo</OpenAppLink>
        </ActionRow>
      </StatusPage>
    </FocusHeadingOnMount>
  )
}

interface ViewProps {
  readonly phase: AcceptResult
  readonly organizationName: string
}

export const InvitationAcceptedView = ({
  phase: { invitationId, mergeRunId, outcome },
  organizationName,
}: ViewProps) => {
  const page = <InvitationAcceptedPage outcome={outcome} organizationName={organizationName} />
  if (mergeRunId === undefined) return page
  return (
    <MergeRunGate mergeRunId={mergeRunId} invitationId={invitationId}>
      {page}
    </MergeRunGate>
  )
}
