import { FieldNote } from "#design-system/fields/field-note.tsx"
import { type InvitationPhase, invitationRefusalMessage } from "./invitation-phase.ts"

export const RefusalLine = ({ phase }: { readonly phase: InvitationPhase }) => {
  const message = invitationRefusalMessage(phase)
  return (
    message && (
      <FieldNote isError className="mt-4 text-balance">
        {message}
      </FieldNote>
    )
  )
}
