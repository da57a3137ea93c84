import { Effect } from "effect"
import type { CallCardActionId } from "#contract/overlay/call-card.ts"
import type { PillAction, RoutedOverlayAction } from "#contract/overlay/overlay.ts"
import type { PromptKind } from "#contract/overlay/quick-prompt.ts"
import { dispatchPillAction, type PillActionEffects } from "./pill-action-dispatch.ts"

export interface OverlayActionEffects extends PillActionEffects {
  readonly stopActiveRecording: Effect.Effect<unknown, unknown>
  readonly pauseActiveRecording: Effect.Effect<unknown, unknown>
  readonly resumeActiveRecording: Effect.Effect<unknown, unknown>
  readonly focusActiveCallPanel: () => void
  readonly dismissToast: () => void
  readonly closeCallCardByUser: () => void
  readonly restartApp: () => void
  readonly dispatchPrompt: (prompt: PromptKind) => void
  readonly copyResponseBody: () => void
  readonly openResponseThread: () => void
  readonly runCallCardAction: (actionId: CallCardActionId | undefined, clickedCalendarEventId: string | null) => void
  readonly onCallActionsEnabled: () => boolean
  readonly togglePanel: () => void
  readonly openPanelTranscript: () => void
}

type ToastClick = Extract<RoutedOverlayAction, { readonly kind: "toast" }>

const warn = (text: string, annotations: Record<string, unknown>, { runFork }: OverlayActionEffects): void =>
  void runFork(Effect.logWarning(text).pipe(Effect.annotateLogs(annotations)))

const stopRecording = (failureText: string, { runFork, stopActiveRecording }: OverlayActionEffects): void =>
  void runFork(
    Effect.catch(stopActiveRecording, (error) => Effect.logError(failureText).pipe(Effect.annotateLogs({ error }))),
  )

const routeFlagGatedPanelAction = (action: PillAction, effects: OverlayActionEffects, operation: () => void): void => {
  if (effects.onCallActionsEnabled()) operation()
  else warn("panel action ignored: on_call_actions_enabled is off", { action }, effects)
}

const routePrimaryClick = ({ actionId, calendarEventId, variant }: ToastClick, effects: OverlayActionEffects): void => {
  switch (variant) {
    case "info_only":
      return
    case "still_recording":
      stopRecording("still-recording toast stop failed", effects)
      return effects.dismissToast()
    case "stop_failed":
      return effects.restartApp()
    case "call_card":
      // Null is a valid id: it stands for a card without a calendar event.
      return calendarEventId === undefined
        ? warn("Rejected a call-card action that names no card", { actionId: actionId ?? "none" }, effects)
        : effects.runCallCardAction(actionId, calendarEventId)
    case "prompt_response":
      effects.openResponseThread()
      return effects.dismissToast()
  }
}

const routeToastClick = (click: ToastClick, effects: OverlayActionEffects): void => {
  switch (click.action) {
    case "primary":
      return routePrimaryClick(click, effects)
    case "dismiss":
      return click.variant === "call_card" ? effects.closeCallCardByUser() : effects.dismissToast()
    case "copy":
      if (click.variant === "prompt_response") effects.copyResponseBody()
  }
}

const routePillClick = (action: PillAction, effects: OverlayActionEffects): void => {
  switch (action) {
    case "stop":
      return stopRecording("overlay pill stop failed", effects)
    case "expand":
      return effects.focusActiveCallPanel()
    case "coaching":
    case "recap":
      return effects.dispatchPrompt(action)
    case "pause":
      return dispatchPillAction(action, effects.pauseActiveRecording, effects)
    case "resume":
      return dispatchPillAction(action, effects.resumeActiveRecording, effects)
    case "add":
    case "remove":
      return warn("call-participant pill not wired", { action }, effects)
    case "toggle_panel":
      return routeFlagGatedPanelAction(action, effects, effects.togglePanel)
    case "open_transcript":
      return routeFlagGatedPanelAction(action, effects, effects.openPanelTranscript)
  }
}

/** Runs the operation for a click in an overlay window. The click's sender must have been verified. */
export const routeOverlayAction = (click: RoutedOverlayAction, effects: OverlayActionEffects): void =>
  click.kind === "toast" ? routeToastClick(click, effects) : routePillClick(click.action, effects)
