import { Effect, Schedule } from "effect"
import { logDebug, logInfo, logWarning, NONE, orWarn } from "../../common/log-lines.ts"
import { type NoticeIdentity, RECORDING_NOTICE_KEEPALIVE_MS } from "../zoom/recording-notice-guard.ts"
import type { AuditTrail } from "./audit-trail.ts"
import { type CapturedCall, type DetectedPlatform, identityLink } from "./call-identity.ts"
import type { OrchestratorDeps } from "./collaborators.ts"
import { type OrchestratorState, RECORDED_MODE } from "./orchestrator-state.ts"
import type { RecordingSlot } from "./recording-slot.ts"

const CHAT_INJECTION_RETRY_DELAY = "2 seconds"
const CHAT_INJECTION_RETRY_ATTEMPTS = 8

export const noticeIdentityOf = (
  call: Pick<CapturedCall, "plan" | "recallWindowId" | "sdkLink" | "zoomLink">,
): NoticeIdentity => ({
  calendarEventId: call.plan.calendarEventId,
  linkSource: call.zoomLink === null ? "sdk" : "zoom",
  meetingLink: identityLink(call),
  recallWindowId: call.recallWindowId,
})

interface Notice {
  readonly identity: NoticeIdentity
  readonly platform: DetectedPlatform
  readonly sessionId: string | null
  readonly userId: string | null
  readonly generation: number
}

const resolveChatSkipReason = (enabled: boolean | "unreadable") =>
  enabled === "unreadable" ? "setting_read_failed" : enabled ? "unsupported_platform" : "setting_disabled"

const logSkipped = ({ platform, sessionId }: Notice, reason: string) =>
  logInfo("desktop.consent.chat.skipped", { reason, platform, mode: RECORDED_MODE, sessionId: sessionId ?? NONE })

type Deps = Pick<OrchestratorDeps, "chatInjector" | "consent" | "now" | "recordingNoticeGuard">

/** Posts a notice in the chat of a Zoom meeting, once per meeting, that it is being recorded. */
export const makeRecordingNotice = (
  state: OrchestratorState,
  slot: RecordingSlot,
  audit: AuditTrail,
  { chatInjector, consent, now, recordingNoticeGuard }: Deps,
) => {
  const typeNotice = (notice: Notice): Effect.Effect<void> => {
    const recordPosted = Effect.suspend(() => recordingNoticeGuard.recordPosted(notice.identity, now()))
    return Effect.suspend(() => chatInjector.injectNotification(notice.platform)).pipe(
      // The text may be in the chat already, and a second notice is worse than none.
      Effect.onInterrupt(() => recordPosted),
      Effect.tapError(({ reason, transient }) => logDebug("chat injection attempt failed", { reason, transient })),
      Effect.retry({
        while: ({ transient }) => transient,
        times: CHAT_INJECTION_RETRY_ATTEMPTS,
        schedule: Schedule.spaced(CHAT_INJECTION_RETRY_DELAY),
      }),
      Effect.matchEffect({
        onSuccess: (confirmation) => {
          audit.fireChatNoticeAudit(notice, `delivered_${confirmation}`, null)
          return recordPosted
        },
        onFailure: ({ message, reason }) => {
          audit.fireChatNoticeAudit(notice, "failed", reason)
          return logWarning("chat injection failed", { reason, error: message })
        },
      }),
    )
  }

  /** Renews the guard's entry for the meeting, which would otherwise expire during a long one. */
  const startNoticeKeepalive = (generation: number, identity: NoticeIdentity): void =>
    state.noticeKeepalive.start(
      Effect.gen(function* () {
        for (;;) {
          yield* Effect.sleep(RECORDING_NOTICE_KEEPALIVE_MS)
          if (!slot.isLive(generation)) return
          yield* recordingNoticeGuard.touch(identity, now())
        }
      }),
    )

  return Effect.fnUntraced(function* (notice: Notice) {
    const enabled = yield* consent.isChatInjectionEnabled.pipe(
      orWarn("isChatInjectionEnabled failed — defaulting to off", "unreadable"),
    )
    if (enabled !== true || !chatInjector.isSupported(notice.platform)) {
      return yield* logSkipped(notice, resolveChatSkipReason(enabled))
    }
    const isPosted = yield* recordingNoticeGuard.alreadyPosted(notice.identity, now())
    if (!slot.isLive(notice.generation)) return
    if (isPosted) yield* logSkipped(notice, "already_posted")
    else state.chatNotices.start(typeNotice(notice))
    startNoticeKeepalive(notice.generation, notice.identity)
  })
}
