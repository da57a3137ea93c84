import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import type { ApprovalRenderState } from "./approval-rules.ts"

interface Props {
  readonly renderState: ApprovalRenderState
  /** Formatted. */
  readonly requestedDate: string | null
}

export const ApprovalBadge = ({ renderState, requestedDate }: Props) => {
  if (renderState === "approved") return <Badge variant="success">Approved by an admin</Badge>
  if (renderState === "waiting" && requestedDate) {
    return <Badge variant="secondary">Access requested · {requestedDate}</Badge>
  }
  return <Badge variant="warning">Admin setup needed</Badge>
}

export const ApprovalNote = ({ renderState, requestedDate }: Props) => {
  if (renderState === "approved") return <FieldNote>An admin approved this connector. You can connect now.</FieldNote>
  if (renderState === "none" || !requestedDate) return null
  return (
    <FieldNote>
      An approval request was sent to an admin on {requestedDate}. Once an admin confirms it's on, try Connect again.
    </FieldNote>
  )
}
