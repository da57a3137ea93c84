import { Effect, Equal } from "effect"
import type { Theme } from "#contract/shell/desktop-preferences.ts"
import type { FloatingCallPillPayload } from "#contract/overlay/overlay.ts"
import type { PromptKind } from "#contract/overlay/quick-prompt.ts"
import type { RecordingMode } from "#contract/capture/recording-mode.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeStaleGuard } from "../../common/stale-guard.ts"
import type { NotificationOverlayManager } from "../windows/notification-overlay-manager.ts"

export interface PillLifecycleController {
  readonly notifyRecordingChanged: (
    recordingActive: boolean,
    meetingTitle: string | null,
    stopping: boolean,
    paused: boolean,
  ) => void
  readonly notifyMainWindowShownChanged: (shown: boolean) => void
  readonly notifyUserChanged: () => void
  readonly notifyAlwaysVisibleChanged: (enabled: boolean) => void
  readonly notifyPromptInFlightChanged: (prompt: PromptKind | null) => void
  readonly notifyResizeEdgeChanged: () => void
  readonly notifyModeChanged: (mode: RecordingMode) => void
  readonly notifyOnCallActionsEnabledChanged: (enabled: boolean) => void
  readonly notifyThemeChanged: (theme: Theme) => void
  readonly notifyPauseResumePendingChanged: (pending: FloatingCallPillPayload["actionPending"]) => void
  readonly notifyServerUnreachableChanged: (unreachable: boolean) => void
  readonly notifyPanelOpenChanged: () => void
}

type PillOverlay = Pick<
  NotificationOverlayManager,
  "currentResizeEdge" | "dismissPill" | "hidePill" | "panelIsOpen" | "relayoutHiddenPill" | "showPill"
>

/** The pill's payload without the fields that its window provides. */
type Content = Omit<FloatingCallPillPayload, "panelOpen" | "recording" | "resizeEdge">

const INITIAL_CONTENT: Content = {
  meetingTitle: null,
  stopping: false,
  paused: false,
  promptInFlight: null,
  mode: "notetaker",
  onCallActionsEnabled: false,
  theme: "dark",
  actionPending: null,
  serverUnreachable: false,
}

/** Decides when the pill is on screen, and keeps its content up to date. */
export const makePillLifecycleController = ({
  isRecordingOwnerAway = () => false,
  overlay,
  runFork,
}: {
  /** Whether the recording is another user's. The main window doesn't show it then, so the pill must. */
  readonly isRecordingOwnerAway?: () => boolean
  readonly overlay: PillOverlay
  readonly runFork: RunFork
}): PillLifecycleController => {
  const lastIssued = makeStaleGuard<FloatingCallPillPayload>()
  let content = INITIAL_CONTENT
  let recordingActive = false
  let mainWindowShown = false
  let alwaysVisible = false
  /** True also while the pill is still being shown. */
  let pillShown = false

  const isWanted = (): boolean => recordingActive && (!mainWindowShown || alwaysVisible || isRecordingOwnerAway())

  const currentPayload = (): FloatingCallPillPayload => ({
    ...content,
    recording: true,
    resizeEdge: overlay.currentResizeEdge(),
    panelOpen: overlay.panelIsOpen(),
  })

  const retire = (): void => {
    if (recordingActive) overlay.hidePill()
    else overlay.dismissPill()
    pillShown = false
  }

  /** Checks the state again after each `showPill`: they may complete out of order, but the latest state must win. */
  const catchUp = (shown: FloatingCallPillPayload): void => {
    if (!isWanted()) return retire()
    pillShown = true
    if (!Equal.equals(shown, currentPayload())) showPill()
  }

  const showPill = (): void => {
    const payload = lastIssued.issue(currentPayload())
    runFork(
      Effect.matchEffect(overlay.showPill(payload, isWanted), {
        onSuccess: () => Effect.sync(() => catchUp(payload)),
        onFailure: (error) => {
          if (lastIssued.isCurrent(payload)) pillShown = false
          return Effect.logError("FloatingCallPill show failed").pipe(Effect.annotateLogs({ error }))
        },
      }),
    )
  }

  const recompute = (): void => {
    if (isWanted() === pillShown) return
    if (!isWanted()) return retire()
    pillShown = true
    showPill()
  }

  const reissue = (): void => {
    if (pillShown && isWanted()) showPill()
  }

  /** Returns whether anything changed. */
  const store = (change: Partial<Content>): boolean => {
    const before = content
    content = { ...content, ...change }
    return !Equal.equals(before, content)
  }

  const update = (change: Partial<Content>): void => {
    if (store(change)) reissue()
  }

  return {
    notifyRecordingChanged: (active, meetingTitle, stopping, paused) => {
      const stopped = recordingActive && !active
      const changed = store({ meetingTitle, stopping, paused })
      recordingActive = active
      if (stopped) retire()
      else if (changed && pillShown && isWanted()) showPill()
      else recompute()
    },
    notifyMainWindowShownChanged: (shown) => {
      if (shown === mainWindowShown) return
      mainWindowShown = shown
      runFork(
        Effect.logInfo("pill.main_window.changed").pipe(
          Effect.annotateLogs({ mainWindowShown, recordingActive, desiredVisible: isWanted() }),
        ),
      )
      recompute()
    },
    notifyUserChanged: () => {
      reissue()
      recompute()
    },
    notifyAlwaysVisibleChanged: (enabled) => {
      if (enabled === alwaysVisible) return
      alwaysVisible = enabled
      recompute()
    },
    notifyOnCallActionsEnabledChanged: (onCallActionsEnabled) => {
      if (!store({ onCallActionsEnabled })) return
      if (pillShown) reissue()
      else overlay.relayoutHiddenPill(onCallActionsEnabled)
    },
    notifyPromptInFlightChanged: (promptInFlight) => update({ promptInFlight }),
    notifyModeChanged: (mode) => update({ mode }),
    notifyThemeChanged: (theme) => update({ theme }),
    notifyPauseResumePendingChanged: (actionPending) => update({ actionPending }),
    notifyServerUnreachableChanged: (serverUnreachable) => update({ serverUnreachable }),
    notifyResizeEdgeChanged: reissue,
    notifyPanelOpenChanged: reissue,
  }
}
