import { Schema, SchemaGetter } from "effect"
import { NullableText, defaulted, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import {
  ApprovalBlockedReason,
  ApprovalDecision,
  ApprovalResolution,
  ApprovalResolvedBy,
  ConfirmationPreview,
  GatedCallKind,
  MissingCapability,
} from "./approval.ts"

export const ActionStatus = Schema.Literals(["pending", "completed", "dismissed"])
export type ActionStatus = typeof ActionStatus.Type

export const ChipOption = Schema.Struct({
  label: Schema.String,
  value: Schema.optionalKey(Schema.String),
  icon: Schema.optionalKey(NullableText),
})
export type ChipOption = typeof ChipOption.Type

export const MODALITY_CHOICE_LABELS = ["Work together with voice", "Continue in chat"] as const

const ChipPurpose = Schema.Literals(["reply", "modality_choice"])

const StoredChipAction = Schema.Struct({
  type: Schema.Literal("suggestion_chips"),
  assistId: Schema.optionalKey(Schema.String),
  chips: Schema.Array(ChipOption),
  purpose: Schema.optionalKey(ChipPurpose),
  kind: defaulted(Schema.Literals(["offer", "clarification"]), "clarification"),
  expiresAt: Schema.optionalKey(Schema.String),
})

/** Older messages have chips without a purpose. Their two labels identify the choice of modality. */
const impliedPurpose = (chips: ReadonlyArray<ChipOption>) =>
  chips.length === MODALITY_CHOICE_LABELS.length &&
  chips.every(({ label }, index) => label === MODALITY_CHOICE_LABELS[index])
    ? "modality_choice"
    : "reply"

export const SuggestionChipAction = StoredChipAction.pipe(
  Schema.decodeTo(Schema.toType(Schema.Struct({ ...StoredChipAction.fields, purpose: ChipPurpose })), {
    decode: SchemaGetter.transform((action) => ({
      ...action,
      purpose: action.purpose ?? impliedPurpose(action.chips),
    })),
    encode: SchemaGetter.passthroughSubtype(),
  }),
)
export type SuggestionChipAction = typeof SuggestionChipAction.Type

export const SequenceQuestion = Schema.Struct({
  prompt: Schema.String,
  options: Schema.Array(Schema.String).check(Schema.isBetweenLength(1, 3)),
})
export type SequenceQuestion = typeof SequenceQuestion.Type

export const QuestionSequenceAction = Schema.Struct({
  type: Schema.Literal("question_sequence"),
  questions: Schema.Array(SequenceQuestion).check(Schema.isBetweenLength(2, 3)),
})
export type QuestionSequenceAction = typeof QuestionSequenceAction.Type

export const ActionCardItem = Schema.Struct({ icon: Schema.String, text: Schema.String })
export type ActionCardItem = typeof ActionCardItem.Type

export const ACTION_CARD_CTA_LABELS = [
  "Add Orvo to call",
  "Create workspace",
  "Connect account",
  "Connect calendar",
] as const

export const ActionCardAction = Schema.Struct({
  type: Schema.Literal("action_card"),
  assistId: Schema.optionalKey(Schema.String),
  icon: Schema.String,
  title: Schema.String,
  explanation: Schema.String,
  items: Schema.NullOr(Schema.Array(ActionCardItem)),
  ctaLabel: Schema.String.annotate({
    description: `The button label, in sentence case, as in "${ACTION_CARD_CTA_LABELS.join('", "')}".`,
  }),
  /** Tells the screen what the button does. */
  ctaAction: Schema.String,
  dismissLabel: NullableText,
  status: ActionStatus,
})
export type ActionCardAction = typeof ActionCardAction.Type

export const ContextField = Schema.Struct({ label: Schema.String, value: Schema.String })
export type ContextField = typeof ContextField.Type

export const ContextCardAction = Schema.Struct({
  type: Schema.Literal("context_card"),
  title: Schema.String,
  fields: Schema.Array(ContextField),
  chips: Schema.NullOr(Schema.Array(ChipOption)),
})
export type ContextCardAction = typeof ContextCardAction.Type

export const LinkAction = Schema.Struct({
  type: Schema.Literal("link_action"),
  label: Schema.String,
  targetKind: Schema.Literals(["modal", "url", "route"]),
  targetValue: Schema.String,
})
export type LinkAction = typeof LinkAction.Type

export const CompanionCardKind = Schema.Literals(["next_move", "catch_up", "turn_ask", "drill_down", "post_meeting"])
export type CompanionCardKind = typeof CompanionCardKind.Type

export const MeetingCompanionCardAction = Schema.Struct({
  type: Schema.Literal("meeting_companion_card"),
  cardId: Schema.String,
  cardKind: CompanionCardKind,
  sourceTurnKey: NullableText,
  drillDownEnabled: Schema.Boolean,
  sourceLine: nullWhenAbsent(Schema.String),
  attemptId: nullWhenAbsent(Schema.String),
})
export type MeetingCompanionCardAction = typeof MeetingCompanionCardAction.Type

export const DetectionCategory = Schema.Literals(["question", "objection"])
export type DetectionCategory = typeof DetectionCategory.Type

export const LiveCallSuggestionAction = Schema.Struct({
  type: Schema.Literal("live_call_suggestion"),
  suggestionId: Schema.String,
  category: DetectionCategory,
  quotedContext: NullableText,
  quotedSpeaker: nullWhenAbsent(Schema.String),
  botSessionId: nullWhenAbsent(Schema.String),
})
export type LiveCallSuggestionAction = typeof LiveCallSuggestionAction.Type

/** Holds a tool call until the user allows or skips it. */
export const ApprovalRequestAction = Schema.Struct({
  type: Schema.Literal("approval_request"),
  connector: Schema.String,
  action: Schema.String,
  nativeName: nullWhenAbsent(Schema.String),
  provider: nullWhenAbsent(Schema.String),
  argumentsPreview: Schema.Json,
  status: ActionStatus,
  resolution: nullWhenAbsent(ApprovalResolution),
  resolvedBy: nullWhenAbsent(ApprovalResolvedBy),
  decision: nullWhenAbsent(ApprovalDecision),
  blockedReason: nullWhenAbsent(ApprovalBlockedReason),
  missingCapability: nullWhenAbsent(MissingCapability),
  kind: defaulted(GatedCallKind, "connector"),
  preview: nullWhenAbsent(ConfirmationPreview),
})
export type ApprovalRequestAction = typeof ApprovalRequestAction.Type

export const ConnectOfferAction = Schema.Struct({
  type: Schema.Literal("connect_offer"),
  connector: Schema.String,
  url: Schema.String,
  status: ActionStatus,
})
export type ConnectOfferAction = typeof ConnectOfferAction.Type

export const ConnectorSuggestionActionRow = Schema.Struct({ provider: Schema.String, reason: Schema.String })
export type ConnectorSuggestionActionRow = typeof ConnectorSuggestionActionRow.Type

export const ConnectorSuggestionAction = Schema.Struct({
  type: Schema.Literal("connector_suggestion"),
  suggestionId: Schema.String,
  kind: Schema.Literal("recommend"),
  family: NullableText,
  title: Schema.String,
  rows: Schema.NonEmptyArray(ConnectorSuggestionActionRow),
  status: ActionStatus,
})
export type ConnectorSuggestionAction = typeof ConnectorSuggestionAction.Type

export const EntityCardConnectorState = Schema.Struct({
  id: Schema.String,
  connected: Schema.Boolean,
  needsReauth: Schema.Boolean,
  needsApprovalTools: Schema.Finite,
  required: Schema.optionalKey(Schema.Boolean),
})
export type EntityCardConnectorState = typeof EntityCardConnectorState.Type

export const EntityCardResolution = Schema.Literals(["turned_on", "skipped", "paused", "deleted", "dismissed"])
export type EntityCardResolution = typeof EntityCardResolution.Type

/** Offers an automation, or manages one that exists. */
export const EntityCardAction = Schema.Struct({
  type: Schema.Literal("entity_card"),
  title: Schema.String,
  triggerInWords: Schema.String,
  targetInWords: Schema.String,
  description: Schema.String,
  instructions: Schema.String,
  adjustments: Schema.Array(Schema.Struct({ name: Schema.String, value: Schema.Finite })),
  connectors: Schema.Array(EntityCardConnectorState),
  mode: Schema.Literals(["offer", "existing"]),
  enabled: Schema.optionalKey(Schema.Boolean),
  templateId: Schema.optionalKey(Schema.String),
  automationId: Schema.optionalKey(Schema.String),
  actions: Schema.Array(Schema.Literals(["turn_on", "turn_off", "skip", "delete"])),
  status: ActionStatus,
  resolution: nullWhenAbsent(EntityCardResolution),
})
export type EntityCardAction = typeof EntityCardAction.Type

const runRetryCard = {
  type: Schema.Literal("run_retry_card"),
  runId: Schema.String,
  automationId: Schema.String,
  threadId: Schema.String,
  messageId: Schema.String,
  title: Schema.String,
  status: ActionStatus,
}

export const RunRetryCardReconnect = Schema.Struct({
  ...runRetryCard,
  kind: Schema.Literal("reconnect"),
  connector: Schema.String,
})
export type RunRetryCardReconnect = typeof RunRetryCardReconnect.Type

export const RunRetryCardRetry = Schema.Struct({
  ...runRetryCard,
  kind: Schema.Literal("retry"),
  tool: Schema.optionalKey(Schema.String),
})
export type RunRetryCardRetry = typeof RunRetryCardRetry.Type
