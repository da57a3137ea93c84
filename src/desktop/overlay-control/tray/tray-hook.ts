import { Effect } from "effect"
import type { CaptureSession } from "#contract/capture/capture-session.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { isLocalCapturePlatform } from "#contract/meeting-link/platforms.ts"
import type { CallCardModel } from "#contract/overlay/call-card.ts"
import type { TrayInProgressFeedEntry, TrayState } from "#contract/overlay/tray.ts"
import type { Schedule } from "../../common/timers.ts"
import type { TrayFactory } from "../../platform/tray.ts"
import type { CalendarMeeting } from "../../shell/backend/api-answers.ts"
import { BootstrapError, type LifecycleHook } from "../../shell/lifecycle-hook.ts"
import type { SettingMirror } from "../setting-mirror.ts"
import { bucketScheduledMeetings } from "./scheduled-meetings.ts"
import { deriveTrayActivity } from "./tray-activity.ts"
import { makeTrayCommands, type TrayCommandDeps } from "./tray-commands.ts"
import { DEFAULT_CONTEXT, type TrayContext } from "./tray-context.ts"
import type { TrayIconResolver } from "./tray-icon-resolver.ts"
import { makeTrayManager, type Tray } from "./tray-manager.ts"
import { makeTrayRecordingState } from "./tray-recording-state.ts"
import { makeTrayRedrawTimers } from "./tray-redraw-timers.ts"
import { makeTraySettings, type TraySettingsDeps } from "./tray-settings.ts"

interface MenuBindings {
  readonly applyDefaultMenu: () => void
}

export interface TrayHookDeps extends TrayCommandDeps, TraySettingsDeps {
  readonly trayFactory: TrayFactory
  readonly iconResolver: TrayIconResolver
  readonly subscribeThemeChange?: (listener: () => void) => void
  readonly appName: string
  readonly firstCloseTooltipShown: () => boolean
  readonly menuBindings: MenuBindings
  readonly getActiveCaptureSession?: () => CaptureSession | null
  readonly isRecordingOwnerAway?: () => boolean
  /** The card on screen. Call `redraw` when it changes. */
  readonly currentCallCard?: () => CallCardModel | null
  /** The meetings that are transcribed as soon as the user joins. Call `redraw` when they change. */
  readonly requestedEventIds?: () => ReadonlyArray<string>
  readonly scheduleTimeout: Schedule
  readonly scheduleInterval: Schedule
  readonly now?: () => number
  readonly initialContext?: TrayContext
}

export interface TrayHook {
  readonly hook: Required<LifecycleHook>
  /** Used by the services that report state. `updateContext` fills in the current meetings and recordings. */
  readonly tray: Tray
  readonly settings: Pick<SettingMirror<unknown>, "refresh" | "reset">
  /** `overEventIds`: the meetings whose calls have ended before their scheduled end. */
  readonly applyInProgressSnapshot: (
    entries: ReadonlyArray<TrayInProgressFeedEntry>,
    overEventIds?: ReadonlyArray<string>,
  ) => void
  readonly handleRendererGone: () => void
  /** For what the tray shows but isn't told of: who is signed in, and time that has passed while the computer slept. */
  readonly redraw: () => void
  readonly calendarMeetings: () => ReadonlyArray<CalendarMeeting>
  readonly setCalendarMeetings: (meetings: ReadonlyArray<CalendarMeeting>) => void
  readonly clearCalendarData: () => void
  readonly isStartDispatchPending: (calendarEventId: string) => boolean
  readonly setOnCallActionsEnabled: (enabled: boolean) => void
}

/** Sets the application's menu, once. */
const makeMenuManager = (bindings: MenuBindings) => {
  let applied = false
  return {
    initialize: Effect.sync(() => {
      if (!applied) bindings.applyDefaultMenu()
      applied = true
    }),
  }
}

/** Combines what the web app, the calendar and the capture report into the tray's context. */
export const makeTrayHook = (deps: TrayHookDeps): TrayHook => {
  const { initialContext = DEFAULT_CONTEXT, now = Date.now } = deps
  let lastPushedState: TrayState | null = null

  const patchContext = (change: Partial<TrayContext>): void => {
    const context = manager.currentContext()
    if (context) updateContext({ ...context, ...change })
  }
  const redraw = (): void => patchContext({})

  const state = makeTrayRecordingState({ onChange: redraw, scheduleTimeout: deps.scheduleTimeout })
  const timers = makeTrayRedrawTimers({ ...deps, redraw })
  const activityAt = (nowMs: number) => deriveTrayActivity(state, deps.getActiveCaptureSession?.() ?? null, nowMs)
  const { settings, toggles } = makeTraySettings(deps, patchContext)
  const manager = makeTrayManager({
    ...deps,
    now,
    factory: deps.trayFactory,
    resolver: deps.iconResolver,
    callbacks: { ...makeTrayCommands(deps, state, () => activityAt(now())), ...toggles },
  })
  const menuManager = makeMenuManager(deps.menuBindings)

  const pushState = (trayState: TrayState): void => {
    if (trayState === lastPushedState) return
    lastPushedState = trayState
    deps.sendToRenderer(IpcChannel.TrayStateChanged, { state: trayState })
  }

  const updateContext = (given: TrayContext): void => {
    // Node reads the system's time zone again only when this variable changes. If it is set, the zone was chosen.
    if (process.env["TZ"] === undefined) delete process.env["TZ"]
    const nowMs = now()
    const meetings = state.calendarMeetings()
    const { entries, liveRows, unclaimedIds } = activityAt(nowMs)
    state.settleStartPending(unclaimedIds)
    const context: TrayContext = {
      ...given,
      ...bucketScheduledMeetings(meetings, new Date(nowMs)),
      entries,
      // The web app would refuse to start the others.
      liveRows: liveRows.filter(
        (row) => given.recordingMode !== "notetaker" || isLocalCapturePlatform(row.meetingLink),
      ),
      stoppingKeys: state.stoppingKeys(),
      pendingStartKeys: state.pendingStartKeys(),
      requestedEventIds: deps.requestedEventIds?.() ?? [],
      rendererAlive: state.rendererAlive(),
      isOwnerAway: deps.isRecordingOwnerAway?.() ?? false,
      callCard: deps.currentCallCard?.() ?? null,
    }
    timers.reconcile(context, meetings, nowMs)
    manager.updateContext(context)
    pushState(context.trayState)
  }

  const tray: Tray = {
    ...manager,
    initialize: (context) => Effect.map(manager.initialize(context), () => pushState(context.trayState)),
    setState: (trayState) => {
      manager.setState(trayState)
      pushState(trayState)
    },
    updateContext,
    shutdown: () => {
      timers.close()
      state.shutdown()
      manager.shutdown()
    },
  }

  // Applies the same state again, because its icon may be a different file in the new appearance.
  deps.subscribeThemeChange?.(() => {
    const context = manager.currentContext()
    if (context) manager.setState(context.trayState)
  })

  return {
    hook: {
      initialize: menuManager.initialize.pipe(
        Effect.andThen(tray.initialize(initialContext)),
        Effect.mapError(({ message }) => new BootstrapError({ message: `Failed to initialize tray: ${message}` })),
      ),
      shutdown: Effect.sync(tray.shutdown),
    },
    tray,
    settings,
    applyInProgressSnapshot: state.applySnapshot,
    handleRendererGone: state.markRendererGone,
    redraw,
    calendarMeetings: state.calendarMeetings,
    setCalendarMeetings: state.setCalendarMeetings,
    clearCalendarData: state.clearCalendarData,
    isStartDispatchPending: (calendarEventId) => state.pendingStartKeys().has(calendarEventId),
    setOnCallActionsEnabled: (onCallActionsEnabled) => patchContext({ onCallActionsEnabled }),
  }
}
