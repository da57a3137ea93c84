import type { AdHocBehavior, RecordingMode } from "#contract/capture/recording-mode.ts"
import type { CallCardModel } from "#contract/overlay/call-card.ts"
import type { TrayInProgressFeedEntry, TrayState } from "#contract/overlay/tray.ts"

export interface TrayScheduledRow {
  readonly calendarEventId: string
  readonly title: string
  readonly start: string
  readonly end: string
}

/** A calendar meeting that is in progress but isn't being recorded. */
export interface TrayLiveRow {
  readonly calendarEventId: string
  readonly seriesId: string | null
  readonly title: string
  readonly meetingLink: string
  readonly scheduledStart: string
  readonly scheduledEnd: string
}

/** The data behind the tray's icon, tooltip, menu and menu-bar title. */
export interface TrayContext {
  readonly trayState: TrayState
  /** Null until the settings are read, and while the user has chosen none. */
  readonly recordingMode: RecordingMode | null
  readonly autoJoinEnabled: boolean
  readonly adHocBehavior: AdHocBehavior
  /** These three describe the capture on this computer. */
  readonly isRecording: boolean
  readonly isStopping: boolean
  readonly isPaused?: boolean
  /** The user who started that capture is no longer signed in. */
  readonly isOwnerAway?: boolean
  readonly onCallActionsEnabled?: boolean
  readonly entries: ReadonlyArray<TrayInProgressFeedEntry>
  /** Bot recordings whose stop was sent and is not confirmed yet. */
  readonly stoppingKeys: ReadonlySet<string>
  readonly upNext: ReadonlyArray<TrayScheduledRow>
  readonly tomorrow: ReadonlyArray<TrayScheduledRow>
  readonly liveRows?: ReadonlyArray<TrayLiveRow>
  /** Live meetings whose start was sent and hasn't taken effect yet. */
  readonly pendingStartKeys?: ReadonlySet<string>
  /** Meetings that are transcribed as soon as the user joins. */
  readonly requestedEventIds?: ReadonlyArray<string>
  /** The card on screen. It takes no focus, so the menu is the keyboard's way to what it offers. */
  readonly callCard?: CallCardModel | null
  /** Whether the web app can receive a start command. Absent means true. */
  readonly rendererAlive?: boolean
}

export const DEFAULT_CONTEXT: TrayContext = {
  trayState: "idle",
  recordingMode: null,
  autoJoinEnabled: false,
  adHocBehavior: "ask_every_time",
  isRecording: false,
  isStopping: false,
  entries: [],
  stoppingKeys: new Set(),
  upNext: [],
  tomorrow: [],
  liveRows: [],
  pendingStartKeys: new Set(),
  rendererAlive: true,
}
