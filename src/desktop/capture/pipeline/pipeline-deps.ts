import type { Duration } from "effect"
import type { CaptureSession } from "#contract/capture/capture-session.ts"
import type { Unsubscribe } from "../../common/listener-registry.ts"
import type { Schedule } from "../../common/timers.ts"
import type { AdHocPromptOverlay } from "../../overlay-control/call-cards/dialog-presenter.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import type { DesktopStores } from "../../shell/storage/desktop-stores.ts"
import type { OptionalCollaborators, RequiredCollaborators } from "../orchestrator/collaborators.ts"
import type { OutboxStores } from "../outboxes/call-outboxes.ts"
import type { PermissionService } from "../permissions/permission-service.ts"
import type { ActiveWindowRef } from "../sdk/active-window-ref.ts"
import type { RecallSdk } from "../sdk/recall-sdk.ts"
import type { CaptureChannelsDeps } from "./capture-channels.ts"
import type { ConsentServicesDeps } from "./consent-services.ts"
import type { ZoomServicesDeps } from "./zoom-services.ts"

type PassedToOrchestrator = Pick<
  RequiredCollaborators,
  | "assist"
  | "assistRegistry"
  | "calendarMeetings"
  | "callIntents"
  | "callPreferences"
  | "isTrayStartDispatchPending"
  | "reportRecordingStopped"
  | "reveal"
  | "tray"
> &
  Partial<
    Pick<
      OptionalCollaborators,
      "isCaptureStartRecoveryEnabled" | "isMainWindowShown" | "isRecordingEnabled" | "onActiveCallTargetReady"
    >
  >

export interface CallPipelineDeps
  extends
    PassedToOrchestrator,
    ConsentServicesDeps,
    ZoomServicesDeps,
    OutboxStores,
    Pick<DesktopStores, "recordingNoticeGuardStore" | "refusedCallsStore" | "sessionMarkerStore">,
    Pick<CaptureChannelsDeps, "channels" | "runPromise"> {
  readonly recallSdk: RecallSdk
  readonly recallApiUrl: string
  readonly apiClient: ApiClient
  readonly permissions: Pick<
    PermissionService,
    | "bootGateBlockedBy"
    | "bootGateSatisfied"
    | "captureBlocked"
    | "captureBlockedLive"
    | "isGranted"
    | "subscribe"
    | "trayState"
  >
  readonly overlay: ConsentServicesDeps["overlay"] & AdHocPromptOverlay
  readonly navigateTo: (path: string) => void
  readonly captureStateSignal: { readonly publish: (session: CaptureSession) => void }
  /** The user whose token is stored, even if it has expired. It usually has at the first launch of a day. */
  readonly currentUserId: () => string | null
  /** Calls the listener whenever a token is announced. */
  readonly subscribeToToken: (listener: () => void) => Unsubscribe

  readonly now?: () => number
  readonly monotonicNowMs?: () => number
  readonly scheduleTimeout?: Schedule
  readonly callResolveBudget?: Duration.Input
  readonly activeWindow?: ActiveWindowRef
}
