import { Effect, Schedule } from "effect"
import { logDebug, logInfo, logWarning, NONE, orWarn } from "../../common/log-lines.ts"
import type { CallRecord } from "../relay/call-record.ts"
import type { DetectedPlatform } from "../sdk/call-platform.ts"
import { type NoticeIdentity, RECORDING_NOTICE_KEEPALIVE_MS } from "../zoom/recording-notice-guard.ts"
import type { AuditTrail } from "./audit-trail.ts"
import type { OrchestratorDeps } from "./collaborators.ts"
import { type OrchestratorState, RECORDED_MODE } from "./orchestrator-state.ts"
import type { RecordingSlot } from "./recording-slot.ts"

const CHAT_INJECTION_RETRY_DELAY = "2 seconds"
const CHAT_INJECTION_RETRY_ATTEMPTS = 8
const AUDIENCE_POLL_INTERVAL = "1 second"

const NOT_TOLD = {
  title: "Chat notification not sent",
  body: "Tell the others that you're recording.",
}

interface Notice {
  readonly identity: NoticeIdentity
  readonly platform: DetectedPlatform
  readonly record: CallRecord
  readonly generation: number
}

const resolveChatSkipReason = (enabled: boolean | "unreadable") =>
  enabled === "unreadable" ? "setting_read_failed" : enabled ? "unsupported_platform" : "setting_disabled"

const sessionIdOf = (record: CallRecord) => record.session()?.sessionId ?? null

const logSkipped = ({ platform, record }: Notice, reason: string) =>
  logInfo("desktop.consent.chat.skipped", {
    reason,
    platform,
    mode: RECORDED_MODE,
    sessionId: sessionIdOf(record) ?? NONE,
  })

type Deps = Pick<OrchestratorDeps, "chatInjector" | "consent" | "notifications" | "now" | "recordingNoticeGuard">

/** Tells the others in the chat of a Zoom meeting, once and when they have joined, that it is being recorded. */
export const makeRecordingNotice = (
  state: OrchestratorState,
  slot: RecordingSlot,
  audit: AuditTrail,
  { chatInjector, consent, notifications, now, recordingNoticeGuard }: Deps,
) => {
  const typeNotice = ({ identity, platform, record }: Notice): Effect.Effect<void> => {
    const audited = { platform, sessionId: sessionIdOf(record), userId: record.owner }
    const recordPosted = Effect.suspend(() => recordingNoticeGuard.recordPosted(identity, now()))
    return Effect.suspend(() => chatInjector.injectNotification(platform)).pipe(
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
          audit.fireChatNoticeAudit(audited, `delivered_${confirmation}`, null)
          return recordPosted
        },
        onFailure: ({ message, reason }) => {
          audit.fireChatNoticeAudit(audited, "failed", reason)
          if (record.isOwnerHere()) notifications.notify("recording_notice_failed", NOT_TOLD)
          return logWarning("chat injection failed", { reason, error: message })
        },
      }),
    )
  }

  /** Runs for as long as the recording. */
  const followCall = Effect.fnUntraced(function* (notice: Notice) {
    const { generation, identity, record } = notice
    while (!record.isAudienceComplete()) {
      yield* Effect.sleep(AUDIENCE_POLL_INTERVAL)
      if (!slot.isLive(generation)) return
    }
    if (yield* recordingNoticeGuard.alreadyPosted(identity, now())) yield* logSkipped(notice, "already_posted")
    else state.chatNotices.start(typeNotice(notice))
    // Renews the guard's entry for the meeting, which would otherwise expire during a long one.
    for (;;) {
      yield* Effect.sleep(RECORDING_NOTICE_KEEPALIVE_MS)
      if (!slot.isLive(generation)) return
      yield* recordingNoticeGuard.touch(identity, now())
    }
  })

  return Effect.fnUntraced(function* (notice: Notice) {
    const enabled = yield* consent.isChatInjectionEnabled.pipe(
      orWarn("isChatInjectionEnabled failed — defaulting to off", "unreadable"),
    )
    if (enabled !== true || !chatInjector.isSupported(notice.platform)) {
      return yield* logSkipped(notice, resolveChatSkipReason(enabled))
    }
    if (slot.isLive(notice.generation)) state.noticeKeepalive.start(followCall(notice))
  })
}
