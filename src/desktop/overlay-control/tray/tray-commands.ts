import { Cause, Effect, Schema } from "effect"
import type { TrackDesktopEventPayload } from "#contract/shell/desktop-event.ts"
import type { Push, SendToPage } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { ManualStartInput } from "#contract/capture/manual-start.ts"
import { parseErrorShape } from "#contract/common/parse-error-shape.ts"
import {
  manualStartBlockedContent,
  type ManualStartError,
  type NoticeContent,
  START_FAILED_CONTENT,
} from "#contract/capture/start-refusal.ts"
import type { CallCardActionId } from "#contract/overlay/call-card.ts"
import { clipped } from "#contract/common/text.ts"
import {
  TRAY_FEED_MAX_TEXT_LENGTH,
  type TrayInProgressFeedEntry,
  TrayStartCommandPayload,
  type TrayStopCommandPayload,
} from "#contract/overlay/tray.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { TrayActivity } from "./tray-activity.ts"
import type { TrayLiveRow } from "./tray-context.ts"
import type { TrayCallbacks } from "./tray-menu-template.ts"
import type { TrayRecordingState } from "./tray-recording-state.ts"

const TRAY_SURFACE = "tray"

/** The part of the call orchestrator that the tray uses. */
export interface TrayOrchestrator {
  readonly startManual: (input: ManualStartInput) => Effect.Effect<unknown, ManualStartError>
  readonly stopActiveRecording: Effect.Effect<unknown, unknown>
  readonly focusActiveCallPanel: () => void
}

export interface TrayCommandDeps {
  /** Null while the app starts: the tray exists before the orchestrator. */
  readonly getCallOrchestrator?: () => TrayOrchestrator | null
  readonly tracker: { readonly track: (event: TrackDesktopEventPayload) => Effect.Effect<void, unknown> }
  readonly sendToRenderer: SendToPage
  readonly notifyAboutStart: (content: NoticeContent) => void
  /** These do the same as a click on the card's own buttons. */
  readonly runCallCardAction?: (actionId: CallCardActionId, calendarEventId: string | null) => void
  readonly closeCallCard?: () => void
  readonly focusWindow: () => void
  readonly revealSettings?: () => void
  readonly requestUpdateCheck?: () => void
  readonly quit: () => void
  readonly platform?: string
  readonly runFork: RunFork
}

/** On macOS a click on the icon opens the menu, and should do no more. */
const trayLeftClickRevealsApp = (platform: string): boolean => platform !== "darwin"

const kindOfAll = ([first, ...others]: ReadonlyArray<TrayInProgressFeedEntry>) =>
  first && others.every(({ kind }) => kind === first.kind) ? first.kind : "mixed"

/** The actions of the menu's items. A menu can stay open for long, so each action looks up the current state. */
export const makeTrayCommands = (
  deps: TrayCommandDeps,
  state: TrayRecordingState,
  currentActivity: () => TrayActivity,
): Omit<TrayCallbacks, "onToggleAdHoc" | "onToggleAutoJoin"> => {
  const { platform = process.platform, tracker } = deps
  const orchestrator = () => deps.getCallOrchestrator?.() ?? null

  const inBackground = (label: string, task: Effect.Effect<unknown, unknown>): void =>
    void deps.runFork(
      Effect.catchCause(task, (cause) =>
        Effect.logWarning(`Tray callback failed: ${label}`).pipe(Effect.annotateLogs({ error: Cause.squash(cause) })),
      ),
    )

  /** Marks the row only after the command has been sent, so that the row stays clickable if sending fails. */
  const sendThenMark = (command: Push, mark: () => void) =>
    Effect.sync(() => {
      deps.sendToRenderer(...command)
      mark()
    })

  const stopEntry = ({ key }: TrayInProgressFeedEntry): void => {
    const entry = currentActivity().entries.find((candidate) => candidate.key === key)
    if (entry === undefined) return
    if (entry.kind === "desktop_capture") {
      return inBackground("stopActiveRecording", orchestrator()?.stopActiveRecording ?? Effect.void)
    }
    if (state.stoppingKeys().has(key)) return
    const command: TrayStopCommandPayload = { target: entry.stopTarget, key }
    inBackground(
      "sendTrayStopCommand",
      sendThenMark([IpcChannel.TrayStopCommand, command], () => state.markBotStopping(key)),
    )
  }

  /** Truncates only the title: a truncated id or link would identify another meeting, or none. */
  const sendStart = ({ calendarEventId, meetingLink, seriesId, title }: TrayLiveRow) =>
    Schema.encodeEffect(TrayStartCommandPayload)({
      calendarEventId,
      seriesId,
      title: clipped(title, TRAY_FEED_MAX_TEXT_LENGTH),
      meetingLink,
    }).pipe(
      Effect.tapError(() => Effect.sync(() => deps.notifyAboutStart(START_FAILED_CONTENT))),
      // The error may quote the meeting link with its passcode, so only its shape is logged.
      Effect.mapError(parseErrorShape),
      Effect.flatMap((command) =>
        sendThenMark([IpcChannel.TrayStartCommand, command], () => state.markStartPending(calendarEventId)),
      ),
    )

  const reportRefusal = Effect.fnUntraced(function* (refusal: ManualStartError) {
    const { permission, reason } = refusal
    const notice = manualStartBlockedContent(reason, permission, refusal)
    if (notice) deps.notifyAboutStart(notice)
    yield* tracker.track({ name: "desktop.manual.start.blocked", properties: { reason, surface: TRAY_SURFACE } })
  })

  const reportStarted = () =>
    tracker.track({
      name: "desktop.manual.start.invoked",
      properties: { surface: TRAY_SURFACE, placement: "new_thread" },
    })

  return {
    onLeftClick: () => {
      if (trayLeftClickRevealsApp(platform)) deps.focusWindow()
    },
    onCallCardAction: (actionId, { calendarEventId }) => deps.runCallCardAction?.(actionId, calendarEventId),
    onCloseCallCard: () => deps.closeCallCard?.(),
    onOpenEntry: () => (orchestrator()?.focusActiveCallPanel ?? deps.focusWindow)(),
    onStopEntry: (entry) => {
      const properties = { scope: "row", kind: entry.kind, live_count: currentActivity().entries.length } as const
      inBackground("trackTrayStop", tracker.track({ name: "desktop.tray.stop.invoked", properties }))
      stopEntry(entry)
    },
    onStopAll: () => {
      const { entries } = currentActivity()
      const properties = { scope: "all", kind: kindOfAll(entries), live_count: entries.length } as const
      inBackground("trackTrayStopAll", tracker.track({ name: "desktop.tray.stop.invoked", properties }))
      for (const entry of entries) stopEntry(entry)
    },
    onStartLiveMeeting: ({ calendarEventId }) => {
      const { entries, liveRows } = currentActivity()
      const properties = { recording_count: entries.length, unrecorded_live_count: liveRows.length }
      inBackground("trackTrayStart", tracker.track({ name: "desktop.tray.start.invoked", properties }))
      const row = liveRows.find((candidate) => candidate.calendarEventId === calendarEventId)
      if (row === undefined || state.pendingStartKeys().has(calendarEventId) || !state.rendererAlive()) return
      inBackground("sendTrayStartCommand", sendStart(row))
    },
    onStartTranscribing: () => {
      const start = orchestrator()?.startManual({ startContext: { kind: "home" } })
      inBackground(
        "startManual",
        start
          ? Effect.matchEffect(start, { onSuccess: reportStarted, onFailure: reportRefusal })
          : Effect.logWarning("tray 'Start transcribing' ignored: call orchestrator not yet bound"),
      )
    },
    onSettings: () => {
      inBackground("trackTraySettings", tracker.track({ name: "desktop.tray.settings.clicked", properties: {} }))
      deps.revealSettings?.()
    },
    onCheckForUpdates: () => {
      inBackground("trackTrayUpdateCheck", tracker.track({ name: "desktop.tray.update_check.clicked", properties: {} }))
      deps.focusWindow() // The window shows the result.
      deps.requestUpdateCheck?.()
    },
    onOpen: () => deps.focusWindow(),
    onQuit: () => deps.quit(),
  }
}
