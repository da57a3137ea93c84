import { Effect } from "effect"
import { errorText, logError, logInfo, logWarning, type WarningLogger } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { Schedule } from "../../common/timers.ts"
import type { ChatNoticeEventPost, ConsentEventPost } from "../../shell/backend/api-bodies.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import type { DesktopStores } from "../../shell/storage/desktop-stores.ts"
import type { CallRecords } from "../relay/call-records.ts"
import { makeChatNoticeAuditBuffer, makeConsentAuditBuffer } from "./audit-buffers.ts"
import { makeSessionEndBuffer } from "./session-end-buffer.ts"

export type OutboxStores = Pick<
  DesktopStores,
  | "chatNoticeAuditParkedStore"
  | "chatNoticeAuditStore"
  | "consentAuditParkedStore"
  | "consentAuditStore"
  | "sessionEndStore"
>

interface CallOutboxesDeps extends OutboxStores {
  readonly apiClient: Pick<ApiClient, "endDesktopSession" | "logChatNoticeEvent" | "logConsentEvent">
  readonly currentUserId: () => string | null
  readonly runFork: RunFork
  readonly scheduleTimeout: Schedule
  readonly log: WarningLogger
  /** Holds the transcripts that must be sent before their session is ended. */
  readonly callRecords: Pick<CallRecords, "close" | "sendRest">
}

type Describe<Event> = (event: Event) => Record<string, unknown>

/**
 * The persistent queues for what must reach the backend despite network failures and quits: consent audits, chat-notice
 * audits and the ends of sessions.
 */
export const makeCallOutboxes = (deps: CallOutboxesDeps) => {
  const { apiClient, callRecords, currentUserId, log, runFork, scheduleTimeout } = deps
  const common = { apiClient, currentUserId, log, runFork, scheduleTimeout }

  const loggedAs = <Event>(name: string, identify: Describe<Event>, describe: Describe<Event> = () => ({})) => {
    const about = (event: Event) => ({ ...describe(event), ...identify(event) })
    const failed = (reason: string) => (event: Event) =>
      void runFork(logError(`${name}.failed`, { ...identify(event), reason }))
    return {
      onLocalFallback: (event: Event, { message }: ApiClientError) =>
        void runFork(logInfo(`${name}.local_fallback`, { ...about(event), error: message })),
      onDelivered: (event: Event) => void runFork(logInfo(`${name}.delivered`, about(event))),
      onOverflowDropped: failed("overflow"),
      onPersistFailed: failed("persist_failed"),
    }
  }

  const consentAudit = makeConsentAuditBuffer({
    ...common,
    store: deps.consentAuditStore,
    parkedStore: deps.consentAuditParkedStore,
    ...loggedAs<ConsentEventPost>(
      "desktop.consent.audit",
      ({ id }) => ({ consentEventId: id }),
      ({ action, source }) => ({ action, source }),
    ),
  })
  const chatNoticeAudit = makeChatNoticeAuditBuffer({
    ...common,
    store: deps.chatNoticeAuditStore,
    parkedStore: deps.chatNoticeAuditParkedStore,
    ...loggedAs<ChatNoticeEventPost>(
      "desktop.consent.chat_audit",
      ({ id }) => ({ chatNoticeEventId: id }),
      ({ outcome, platform }) => ({ outcome, platform }),
    ),
  })
  const sessionEndLog = loggedAs<string>("desktop.session_end", (sessionId) => ({ sessionId }))
  const sessionEnd = makeSessionEndBuffer({
    ...common,
    store: deps.sessionEndStore,
    sendRest: callRecords.sendRest,
    ...sessionEndLog,
    onDelivered: (sessionId) => {
      sessionEndLog.onDelivered(sessionId)
      callRecords.close(sessionId)
    },
    onTerminalReject: (sessionId, { message, status }) => {
      runFork(logWarning("desktop.session_end.dropped", { sessionId, status, error: message }))
      callRecords.close(sessionId)
    },
  })

  const outboxes = Object.entries({
    "consent audit": consentAudit,
    "chat notice audit": chatNoticeAudit,
    "session end": sessionEnd,
  })

  return {
    consentAudit,
    chatNoticeAudit,
    sessionEnd,
    /** Loads the undelivered entries of the previous run and starts to deliver them, without waiting for that. */
    load: Effect.forEach(
      outboxes,
      ([label, { loadAndFlush }]) =>
        Effect.catchDefect(loadAndFlush, (defect) =>
          logWarning(`${label} loadAndFlush failed`, { error: errorText(defect) }),
        ),
      { discard: true },
    ),
    flush: Effect.forEach(outboxes, ([, { flush }]) => flush, { concurrency: "unbounded", discard: true }),
    /** Must be called when the signed-in user may have changed: entries wait until their own user is signed in. */
    wake: (): void => {
      for (const [, { runPump }] of outboxes) runPump()
    },
  }
}
