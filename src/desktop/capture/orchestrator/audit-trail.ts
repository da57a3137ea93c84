import type { ChatNoticeOutcome, ConsentAction, ConsentSource } from "#contract/capture/audit-events.ts"
import type { ChatInjectionFailureReason } from "#contract/capture/capture-errors.ts"
import { uuidV7 } from "../../common/uuid-v7.ts"
import { DISCLOSURE_TEXT_VERSION, RECORDING_CONSENT_MESSAGE_VERSION } from "../consent/disclosure-texts.ts"
import type { DetectedPlatform } from "../sdk/call-platform.ts"
import type { OrchestratorDeps } from "./collaborators.ts"
import type { OrchestratorState } from "./orchestrator-state.ts"

type Deps = Pick<OrchestratorDeps, "chatNoticeAudit" | "consentAudit" | "now">

/** Records when consent to a recording was granted and revoked, and whether the notice reached the meeting's chat. */
export const makeAuditTrail = (state: OrchestratorState, { chatNoticeAudit, consentAudit, now }: Deps) => {
  const stamp = (sessionId: string | null) => ({
    id: uuidV7(now()),
    ...(sessionId === null ? {} : { recordingSessionId: sessionId }),
    timestamp: new Date(now()).toISOString(),
  })
  /** The event has its time and its user from now. Its source may become known later. */
  const noteConsent = (action: ConsentAction, sessionId: string | null) => {
    const stamped = stamp(sessionId)
    const userId = state.activeCaptureUserId
    return (source: ConsentSource): void =>
      consentAudit.enqueue({ ...stamped, action, source, disclosureTextVersion: DISCLOSURE_TEXT_VERSION }, userId)
  }
  return {
    noteConsent,
    fireConsentAudit: (action: ConsentAction, source: ConsentSource): void => noteConsent(action, null)(source),

    fireChatNoticeAudit: (
      notice: {
        readonly platform: DetectedPlatform
        readonly sessionId: string | null
        readonly userId: string | null
      },
      outcome: ChatNoticeOutcome,
      failureReason: ChatInjectionFailureReason | null,
    ): void =>
      chatNoticeAudit.enqueue(
        {
          ...stamp(notice.sessionId),
          platform: notice.platform,
          outcome,
          failureReason,
          noticeTextVersion: RECORDING_CONSENT_MESSAGE_VERSION,
        },
        // Not the state's user: typing the notice may outlast its recording.
        notice.userId,
      ),
  }
}
export type AuditTrail = ReturnType<typeof makeAuditTrail>
