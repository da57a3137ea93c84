import { Schema } from "effect"
import { CallCardActionId, CallCardEventId, CallCardModel } from "./call-card.ts"
import { Theme } from "../shell/desktop-preferences.ts"
import { NullableText, nullWhenAbsent, textUpTo } from "../common/field-kinds.ts"
import { PromptKind, PromptResponsePayload } from "./quick-prompt.ts"
import { CaptureLevelPayload } from "../capture/recording-control.ts"
import { RecordingMode } from "../capture/recording-mode.ts"

export const NotificationOverlayVariant = Schema.Literals([
  "info_only",
  "still_recording",
  "stop_failed",
  "prompt_response",
  "call_card",
])
export type NotificationOverlayVariant = typeof NotificationOverlayVariant.Type

const toastFields = {
  variant: NotificationOverlayVariant,
  /** Without title or body the overlay shows its own text for the variant. */
  title: NullableText,
  body: NullableText,
  meetingTitle: NullableText,
  meetingLink: NullableText,
  calendarEventId: NullableText,
}

const carriesItsCard = Schema.makeFilter<{ readonly variant: NotificationOverlayVariant; readonly callCard: unknown }>(
  ({ callCard, variant }) => variant !== "call_card" || callCard !== null || "a call_card payload must carry its card",
)

/** What the main process asks the toast window to show. */
export const NotificationOverlayPayload = Schema.Struct({
  ...toastFields,
  promptResponse: nullWhenAbsent(PromptResponsePayload),
  callCard: nullWhenAbsent(CallCardModel),
}).check(carriesItsCard)
export type NotificationOverlayPayload = typeof NotificationOverlayPayload.Type

export const OverlayShowPayload = Schema.Struct({
  ...toastFields,
  promptResponse: Schema.NullOr(PromptResponsePayload),
  callCard: Schema.NullOr(CallCardModel),
  theme: Theme,
}).check(carriesItsCard)
export type OverlayShowPayload = typeof OverlayShowPayload.Type

export const overlayShowPayloadFor = (payload: NotificationOverlayPayload, theme: Theme): OverlayShowPayload => ({
  ...payload,
  theme,
})

export const FloatingCallPillPayload = Schema.Struct({
  meetingTitle: NullableText,
  recording: Schema.Boolean,
  stopping: Schema.Boolean,
  paused: Schema.Boolean,
  promptInFlight: Schema.NullOr(PromptKind),
  /** The edge that the user drags to resize the pill: the one that faces the middle of the display. */
  resizeEdge: Schema.Literals(["left", "right"]),
  mode: RecordingMode,
  panelOpen: Schema.Boolean,
  onCallActionsEnabled: Schema.Boolean,
  theme: Theme,
  /** A pause or a resume that waits for its result. */
  actionPending: Schema.NullOr(Schema.Literals(["pause", "resume"])),
  serverUnreachable: Schema.Boolean,
})
export type FloatingCallPillPayload = typeof FloatingCallPillPayload.Type

export const OverlayPillShowPayload = FloatingCallPillPayload
export type OverlayPillShowPayload = typeof OverlayPillShowPayload.Type

export const PILL_SPEAKER_MAX_LENGTH = 200

export const OverlayPillSpeakerPayload = Schema.Struct({ speaker: Schema.NullOr(textUpTo(PILL_SPEAKER_MAX_LENGTH)) })
export type OverlayPillSpeakerPayload = typeof OverlayPillSpeakerPayload.Type

export const OverlayPillLevelPayload = CaptureLevelPayload
export type OverlayPillLevelPayload = typeof OverlayPillLevelPayload.Type

/** In screen pixels. */
export const OverlayPillDragPayload = Schema.Struct({ dx: Schema.Finite, dy: Schema.Finite })
export type OverlayPillDragPayload = typeof OverlayPillDragPayload.Type

export const OverlayPillResizePayload = Schema.Struct({ dx: Schema.Finite })
export type OverlayPillResizePayload = typeof OverlayPillResizePayload.Type

/** With `ignore`, clicks pass through the toast window. */
export const OverlayInputTransparencyPayload = Schema.Struct({ ignore: Schema.Boolean })
export type OverlayInputTransparencyPayload = typeof OverlayInputTransparencyPayload.Type

export const ToastAction = Schema.Literals(["primary", "dismiss", "copy"])
export type ToastAction = typeof ToastAction.Type

export const PillAction = Schema.Literals([
  "stop",
  "expand",
  "coaching",
  "recap",
  "pause",
  "resume",
  "add",
  "remove",
  "toggle_panel",
  "open_transcript",
])
export type PillAction = typeof PillAction.Type

export const NotificationOverlayActionType = Schema.Literals([...ToastAction.literals, ...PillAction.literals])
export type NotificationOverlayActionType = typeof NotificationOverlayActionType.Type

export const OverlayActionPayload = Schema.Struct({
  action: NotificationOverlayActionType,
  variant: Schema.NullOr(NotificationOverlayVariant),
  actionId: Schema.optionalKey(CallCardActionId),
  calendarEventId: Schema.optionalKey(Schema.NullOr(CallCardEventId)),
})
export type OverlayActionPayload = typeof OverlayActionPayload.Type

/** An action after the main process has checked which window sent it. */
export const RoutedOverlayAction = Schema.Union([
  Schema.Struct({
    kind: Schema.Literal("toast"),
    action: ToastAction,
    variant: NotificationOverlayVariant,
    actionId: Schema.optionalKey(CallCardActionId),
    calendarEventId: Schema.optionalKey(NullableText),
  }),
  Schema.Struct({ kind: Schema.Literal("pill"), action: PillAction }),
])
export type RoutedOverlayAction = typeof RoutedOverlayAction.Type
