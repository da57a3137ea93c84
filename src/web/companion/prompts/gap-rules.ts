import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { CaptureControlState } from "#web/meetings/capture/capture-control-rules.ts"
import type { Stage } from "#web/meetings/live/meeting-state.ts"
import type { CaptureIndicatorModel } from "../indicator/use-capture-indicator.ts"

/** A gap is a reason why live guidance can't work now. These can block a prompt. */
export type Gap = "paused" | "removed" | "neverAdded" | "notStarted" | "joinFailed" | "waitingRoom"

/** The thread's screen shows "notRecording" by itself, after a minute of silence. */
export type GapPromptVariant = Gap | "notRecording"

export type RepairAction = "resume" | "add" | "remove" | "start"

const ADD = { primaryLabel: `Add ${PRODUCT_NAME} to call`, pendingLabel: "Adding…" }
const REMOVE = { primaryLabel: `Remove ${PRODUCT_NAME} from call`, pendingLabel: "Removing…" }
const NOT_ADMITTED = "I couldn't get into the call — I may be in the waiting room."

export const GAP_PROMPT_COPY: Readonly<Record<GapPromptVariant, typeof ADD & { readonly message: string }>> = {
  paused: {
    message: "You've paused transcribing — suggestions need live audio. Want me to resume?",
    primaryLabel: "Resume transcription",
    pendingLabel: "Resuming…",
  },
  removed: { ...ADD, message: "You've removed me from the call. Want me back in?" },
  notRecording: {
    ...REMOVE,
    message: `${PRODUCT_NAME} is in the call but isn't hearing anything yet — check that ${PRODUCT_NAME} was admitted and that recording is allowed.`,
  },
  neverAdded: { ...ADD, message: "I'm not set to join your calls automatically. Want me on this one?" },
  notStarted: {
    message: "I'm not transcribing this call. Want me to start?",
    primaryLabel: "Start transcribing",
    pendingLabel: "Starting…",
  },
  joinFailed: { ...ADD, message: `${NOT_ADMITTED} Let me in there, or try adding me again.` },
  waitingRoom: { ...REMOVE, message: `${NOT_ADMITTED} Let me in there, or remove me and add me again.` },
}

export const gapPromptMessage = (variant: GapPromptVariant): string => GAP_PROMPT_COPY[variant].message

export const RECORDING_ANOTHER_CALL_TEXT =
  "I'm recording another call right now. Stop that one first, then start this one."

export const CALL_BOT_PRIMARY_ACTION: Readonly<Record<Gap, RepairAction>> = {
  paused: "resume",
  removed: "add",
  neverAdded: "add",
  joinFailed: "add",
  waitingRoom: "remove",
  notStarted: "start",
}

const GAP_VARIANT_BY_STATE: Partial<Readonly<Record<CaptureControlState, Gap>>> = {
  notOnCall: "removed",
  neverAdded: "neverAdded",
  joinFailed: "joinFailed",
  waitingRoom: "joinFailed",
}

export type CaptureState = Omit<
  CaptureIndicatorModel,
  "levelSource" | "onResume" | "onStop" | "rejoinMeetingLink" | "serverUnreachable"
>

export interface GapFacts extends CaptureState {
  readonly onCallActionsEnabled: boolean
  readonly stage: Stage | null
  readonly stageSettled: boolean
}

export const isNotetakerPaused = ({ bridgeCapturePaused, mode, state }: CaptureState): boolean =>
  mode === "notetaker" && (state === "paused" || bridgeCapturePaused)

export const gapVariantFor = (facts: GapFacts): Gap | null => {
  if (isNotetakerPaused(facts)) return "paused"
  if (!facts.onCallActionsEnabled || facts.stage !== "live" || !facts.settled) return null
  if (facts.mode === "notetaker") return facts.notetakerNeverCaptured ? "notStarted" : null
  if (!facts.stageSettled) return null
  if (facts.state === "waitingRoom" && facts.waitingRoomRemovable) return "waitingRoom"
  return GAP_VARIANT_BY_STATE[facts.state] ?? null
}

/** The capture is between two states, so it is too early to say whether a repair has worked. */
export const isGapTransient = ({ captureStarting, settled, state }: CaptureState): boolean =>
  !settled || state === "joining" || state === "leaving" || captureStarting

export const isCaptureLive = ({ captureStopping, state }: CaptureState): boolean =>
  (state === "transcribing" && !captureStopping) || state === "onCall" || state === "onCallNotRecording"
