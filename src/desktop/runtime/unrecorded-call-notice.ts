import { Effect } from "effect"
import { type RecordingMode, resolveEffectiveMode } from "#contract/capture/recording-mode.ts"
import { manualStartBlockedContent, type NoticeContent, OUTDATED_APP_CONTENT } from "#contract/capture/start-refusal.ts"
import type { CallOrchestrator } from "../capture/orchestrator/call-orchestrator.ts"
import type { PermissionService } from "../capture/permissions/permission-service.ts"
import type { CallWindow, MeetingDetector } from "../capture/sdk/recall-meeting-detector.ts"
import type { RunFork } from "../common/run-fork.ts"
import { makeTaskGroup } from "../common/task-group.ts"
import type { MeetingCallIntentRegistry } from "../overlay-control/call-cards/meeting-call-intent-registry.ts"
import { makeSettingMirror } from "../overlay-control/setting-mirror.ts"
import type { NotificationManager } from "../overlay-control/windows/notification-manager.ts"
import type { ApiClient } from "../shell/backend/api-client.ts"
import type { SessionManager } from "../shell/session/session-manager.ts"

/** By then, a token or a version that the backend refuses is known, and a call that was declined is over. */
const SETTLING_TIME = "5 seconds"

export interface UnrecordedCallNoticeDeps {
  readonly detector: Pick<MeetingDetector, "onWindowsChanged">
  readonly orchestrator: Pick<CallOrchestrator, "callBook">
  readonly callIntents: Pick<MeetingCallIntentRegistry, "get">
  readonly sessionManager: Pick<SessionManager, "getSessionStatus">
  readonly isSignedOutByUser: () => boolean
  readonly isUpdateRequired: () => boolean
  readonly permissions: Pick<PermissionService, "captureBlocked">
  readonly apiClient: Pick<ApiClient, "resolveDesktopCall">
  readonly readSettings: Effect.Effect<{ readonly recordingMode: RecordingMode | null }, unknown>
  readonly notifications: NotificationManager
  readonly runFork: RunFork
}

/**
 * When a call begins that isn't recorded until the user signs in, updates the app or grants a permission, a toast says
 * so: the main window, which shows the same, is usually closed.
 */
export const makeUnrecordedCallNotice = (deps: UnrecordedCallNoticeDeps) => {
  const { callBook } = deps.orchestrator
  const look = makeTaskGroup(deps.runFork)
  const recordingMode = makeSettingMirror({
    initial: null,
    readSetting: Effect.map(deps.readSettings, (settings) => settings.recordingMode),
    failureText: "Failed to read the recording mode for the notice about unrecorded calls",
  })
  /** Of the call that was last judged. Later calls have higher keys. */
  let lastKey = 0

  const missing = (): NoticeContent | null => {
    if (deps.sessionManager.getSessionStatus() === "unauthenticated") {
      return deps.isSignedOutByUser() ? null : manualStartBlockedContent("not_authenticated", null)
    }
    if (deps.isUpdateRequired()) return OUTDATED_APP_CONTENT
    const permission = deps.permissions.captureBlocked()
    return permission && manualStartBlockedContent("permission_missing", permission)
  }

  /** Whether the settings or "Join call" rule out a recording here. Without a session, the last known mode counts. */
  const isUnwanted = ({ link, title }: CallWindow) =>
    deps.apiClient
      .resolveDesktopCall({
        meetingLink: link,
        recallTitle: title,
        zoomTitleReadOutcome: null,
        platform: null,
        context: "detection",
      })
      .pipe(
        Effect.filterOrFail((answer) => answer._tag === "matched"),
        Effect.orElseSucceed(() => ({ calendarEventId: null, perMeetingOverride: null })),
        Effect.map(
          ({ calendarEventId, perMeetingOverride }) =>
            (resolveEffectiveMode(recordingMode.current(), perMeetingOverride) ?? "notetaker") !== "notetaker" ||
            deps.callIntents.get({ calendarEventId, meetingLink: link })?.kind === "declined",
        ),
      )

  const judge = Effect.gen(function* () {
    yield* Effect.sleep(SETTLING_TIME)
    const call = callBook.newest()
    const window = callBook.windowOf(call)
    if (call === null || window === null) return
    const isNew = Math.min(call.key, ...call.formerKeys) > lastKey
    const notice = isNew && call.choice === null ? missing() : null
    if (notice !== null && !(yield* isUnwanted(window))) deps.notifications.notify("manual_start_blocked", notice)
    lastKey = call.key
  })

  const unsubscribe = deps.detector.onWindowsChanged(() => {
    // A window that has just replaced another one may count as another call, if it has no link.
    if (callBook.find(lastKey)?.phase.kind === "closing") lastKey = callBook.newest()!.key
    look.interrupt()
    look.start(judge)
  })

  return {
    refresh: recordingMode.refresh,
    /** Keeps the mode when the session ends, since later calls are judged by it. */
    reset: (): void => {},
    dispose: (): void => {
      unsubscribe()
      look.interrupt()
    },
  }
}
