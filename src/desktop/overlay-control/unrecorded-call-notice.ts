import { Effect } from "effect"
import { type RecordingMode, resolveEffectiveMode } from "#contract/capture/recording-mode.ts"
import { manualStartBlockedContent, type NoticeContent, OUTDATED_APP_CONTENT } from "#contract/capture/start-refusal.ts"
import { provablyDifferentCall } from "#contract/meeting-link/meeting-key.ts"
import type { PermissionService } from "../capture/permissions/permission-service.ts"
import type { CallWindow, MeetingDetector } from "../capture/sdk/recall-meeting-detector.ts"
import { makeTaskGroup } from "../common/task-group.ts"
import type { RunFork } from "../common/run-fork.ts"
import type { ApiClient } from "../shell/backend/api-client.ts"
import type { SessionManager } from "../shell/session/session-manager.ts"
import type { MeetingCallIntentRegistry } from "./call-cards/meeting-call-intent-registry.ts"
import { makeSettingMirror } from "./setting-mirror.ts"
import type { NotificationManager } from "./windows/notification-manager.ts"

/** By then, a token or a version that the backend refuses is known, and a call that was declined is over. */
const SETTLING_TIME = "5 seconds"

export interface UnrecordedCallNoticeDeps {
  readonly detector: Pick<MeetingDetector, "onWindowsChanged" | "openWindows">
  readonly callIntents: Pick<MeetingCallIntentRegistry, "get">
  readonly isRecordingActive: () => boolean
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
  const look = makeTaskGroup(deps.runFork)
  const recordingMode = makeSettingMirror({
    initial: null,
    readSetting: Effect.map(deps.readSettings, (settings) => settings.recordingMode),
    failureText: "Failed to read the recording mode for the notice about unrecorded calls",
  })
  /** The call that was last judged, until it has ended. */
  let known: { readonly link: string | null } | null = null

  const missing = (): NoticeContent | null => {
    if (deps.sessionManager.getSessionStatus() === "unauthenticated") {
      return deps.isSignedOutByUser() ? null : manualStartBlockedContent("not_authenticated", null)
    }
    if (deps.isUpdateRequired()) return OUTDATED_APP_CONTENT
    const permission = deps.permissions.captureBlocked()
    return permission && manualStartBlockedContent("permission_missing", permission)
  }

  /** Whether the settings rule out a recording on this computer. Without a session, only the last known mode counts. */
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
        Effect.map((answer) => (answer._tag === "matched" ? answer.perMeetingOverride : null)),
        Effect.orElseSucceed(() => null),
        Effect.map(
          (override) => (resolveEffectiveMode(recordingMode.current(), override) ?? "notetaker") !== "notetaker",
        ),
      )

  const judge = Effect.gen(function* () {
    yield* Effect.sleep(SETTLING_TIME)
    const call = deps.detector.openWindows()?.at(-1) ?? null
    const isNew = call !== null && (known === null || provablyDifferentCall(known.link, call.link))
    const notice = isNew && !deps.isRecordingActive() ? missing() : null
    if (notice !== null && !(yield* isUnwanted(call!))) deps.notifications.notify("manual_start_blocked", notice)
    known = call && { link: call.link ?? known?.link ?? null }
  })

  const unsubscribe = deps.detector.onWindowsChanged(() => {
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
