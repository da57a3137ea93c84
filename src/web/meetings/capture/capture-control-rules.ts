import type { RecordingMode } from "#contract/capture/recording-mode.ts"

export type CaptureMode = "notetaker" | "participant"

/** The first three are a notetaker's, the rest a bot's. */
export type CaptureControlState =
  | "transcribing"
  | "paused"
  | "neverStarted"
  | "joining"
  | "waitingRoom"
  | "onCallNotRecording"
  | "onCall"
  | "leaving"
  | "neverAdded"
  | "joinFailed"
  | "notOnCall"

export type ShownCaptureState = Exclude<CaptureControlState, "neverStarted">
export type CaptureTransition = "pause" | "resume"
export type CaptureCommand = CaptureTransition | "stop" | "add"

export interface CaptureAction {
  readonly label: string
  readonly tooltip: string
  /** What a click does; null while the control is disabled. */
  readonly command: CaptureCommand | null
}

export const WAITING_ROOM_ADD_AGAIN_TEXT = "Orvo is in the waiting room — let it in or add again."
export const WAITING_ROOM_REMOVE_TEXT = "Orvo is in the waiting room — let it in, or remove Orvo."
export const SEE_TRANSCRIPT_TEXT = "See the live transcript"
export const TRANSCRIPT_PENDING_TEXT = "Transcript will appear once Orvo is listening"

const RECORDED_ELSEWHERE_TEXT = "Only the desktop app that transcribes this call can pause it"

const RECONNECTING: CaptureAction = {
  label: "Reconnecting…",
  tooltip: "Orvo can't reach the server — retrying",
  command: null,
}

export const captureActionLabel = (mode: RecordingMode, isOn: boolean): CaptureAction => {
  if (mode === "notetaker") {
    return isOn
      ? { label: "Pause", tooltip: "Orvo will stop transcribing", command: "pause" }
      : { label: "Resume", tooltip: "Orvo will start transcribing again", command: "resume" }
  }
  return isOn
    ? { label: "Remove", tooltip: "Orvo will leave the meeting", command: "stop" }
    : { label: "Add", tooltip: "Orvo will join the meeting as a participant", command: "add" }
}

const REMOVE = captureActionLabel("call_participant", true)
const ADD = captureActionLabel("call_participant", false)

export const CAPTURE_CONTROL_STATES: Readonly<Record<ShownCaptureState, CaptureAction>> = {
  transcribing: captureActionLabel("notetaker", true),
  paused: captureActionLabel("notetaker", false),
  onCall: REMOVE,
  onCallNotRecording: REMOVE,
  notOnCall: ADD,
  neverAdded: ADD,
  joinFailed: ADD,
  waitingRoom: { ...ADD, tooltip: WAITING_ROOM_ADD_AGAIN_TEXT },
  joining: { label: "Adding…", tooltip: "Orvo is being added to the meeting", command: null },
  leaving: { label: "Removing…", tooltip: "Orvo is being removed from the meeting", command: null },
}

export const isRemovableWaitingRoom = (state: CaptureControlState, isRemovable: boolean): boolean =>
  state === "waitingRoom" && isRemovable

export const captureControlLabel = (state: ShownCaptureState, isRemovable: boolean): CaptureAction =>
  isRemovableWaitingRoom(state, isRemovable)
    ? { ...REMOVE, tooltip: WAITING_ROOM_REMOVE_TEXT }
    : CAPTURE_CONTROL_STATES[state]

interface ActionFacts {
  /** The pause or resume that any view has in flight. */
  readonly pending: CaptureTransition | null
  readonly serverUnreachable?: boolean | undefined
  readonly waitingRoomRemovable?: boolean | undefined
  /** False for the recording of another computer, which is shown here but can't be reached. */
  readonly isRecordedHere: boolean
}

export const shownCaptureAction = (
  state: ShownCaptureState,
  { isRecordedHere, pending, serverUnreachable = false, waitingRoomRemovable = false }: ActionFacts,
): CaptureAction & { readonly isBusy: boolean } => {
  const offered = captureControlLabel(state, waitingRoomRemovable)
  // Only a pause works without the backend.
  if (serverUnreachable && offered.command !== "pause") return { ...RECONNECTING, isBusy: true }
  const action = serverUnreachable ? { ...offered, tooltip: RECONNECTING.tooltip } : offered
  if (!isRecordedHere && (action.command === "pause" || action.command === "resume")) {
    return { ...action, tooltip: RECORDED_ELSEWHERE_TEXT, command: null, isBusy: false }
  }
  if (pending === null || pending !== action.command) return { ...action, isBusy: false }
  return { ...action, label: pending === "pause" ? "Pausing…" : "Resuming…", command: null, isBusy: true }
}

export const isListening = (state: CaptureControlState): boolean => state === "transcribing" || state === "onCall"

export const captureStatusText = (mode: CaptureMode, state: CaptureControlState): string => {
  if (mode === "participant") return "Orvo is on the call"
  return state === "paused" ? "Orvo is paused" : "Orvo is listening"
}

export const recordingModeLabel = (mode: CaptureMode): string =>
  mode === "notetaker" ? "Notetaker" : "Call participant"
