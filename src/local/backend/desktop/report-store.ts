import type { AssistEvent } from "#contract/overlay/assist.ts"
import type { ClientDiagnostic } from "#contract/backend/client-diagnostic.ts"
import type { UserId } from "#contract/common/identifiers.ts"
import type { ChatNoticeAuditBody, ConsentAuditBody } from "#web/api/desktop/ingestion.ts"

export type Reported<Body> = Body & { readonly userId: UserId; readonly receivedAt: number }

/** The reports that desktop apps have sent, in the order of arrival. Only tests read them. */
export interface Reports {
  readonly consentAudit: Array<Reported<ConsentAuditBody>>
  readonly chatNoticeAudit: Array<Reported<ChatNoticeAuditBody>>
  readonly assists: Array<Reported<AssistEvent>>
  readonly diagnostics: Array<Reported<ClientDiagnostic>>
}

export const makeReportStore = (): Reports => ({ consentAudit: [], chatNoticeAudit: [], assists: [], diagnostics: [] })
