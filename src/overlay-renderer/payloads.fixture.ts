import type { CallCardModel } from "#contract/overlay/call-card.ts"
import type { OverlayPillShowPayload, OverlayShowPayload } from "#contract/overlay/overlay.ts"
import type { PromptResponsePayload } from "#contract/overlay/quick-prompt.ts"

export const aPill = (changes: Partial<OverlayPillShowPayload> = {}): OverlayPillShowPayload => ({
  meetingTitle: "Pellowby renewal",
  recording: true,
  stopping: false,
  paused: false,
  promptInFlight: null,
  resizeEdge: "left",
  mode: "notetaker",
  panelOpen: false,
  onCallActionsEnabled: false,
  theme: "dark",
  actionPending: null,
  serverUnreachable: false,
  ...changes,
})

export const aRowPill = (changes: Partial<OverlayPillShowPayload> = {}) =>
  aPill({ onCallActionsEnabled: true, ...changes })

export const aToast = (
  variant: OverlayShowPayload["variant"],
  changes: Partial<OverlayShowPayload> = {},
): OverlayShowPayload => ({
  variant,
  title: null,
  body: null,
  meetingTitle: null,
  meetingLink: null,
  calendarEventId: null,
  promptResponse: null,
  callCard: null,
  theme: "dark",
  ...changes,
})

export const aCallCard = (changes: Partial<CallCardModel> = {}) =>
  aToast("call_card", {
    callCard: {
      situation: "scheduled",
      title: "Pellowby renewal",
      subtitle: "Starts in 2 minutes",
      actions: ["join_and_transcribe", "join_and_add_orvo", "join_call"],
      calendarEventId: "event-1",
      seriesId: null,
      meetingLink: null,
      ...changes,
    },
  })

export const anAnswer = (changes: Partial<PromptResponsePayload> = {}) =>
  aToast("prompt_response", {
    promptResponse: { prompt: "coaching", outcome: "answered", body: "Agree first.", threadId: "thread-1", ...changes },
  })
