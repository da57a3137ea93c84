import { type Deferred, Semaphore } from "effect"
import type { StopReason } from "#contract/capture/capture-session.ts"
import type { RecordingMode } from "#contract/capture/recording-mode.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeTaskGroup, type TaskGroup } from "../../common/task-group.ts"
import type { CapturedCall } from "./call-identity.ts"

export interface StopInFlight {
  /** The reason of a later request to stop, which says more about the end than "the user asked". */
  pendingReason: StopReason | null
  readonly settled: Deferred.Deferred<void>
}

/** The thread and the backend session of the call that is being recorded. */
export interface CallTarget {
  readonly threadId: string
  readonly sessionId: string
}

/** What is known of the native capture. All of it is forgotten at once. */
interface CaptureFacts {
  /** The SDK's recording id: a resume gives a new one. */
  activeCaptureId: string | null
  /** Stays null for the practice capture. */
  activeCapture: CapturedCall | { readonly kind: "context_free" } | null
  activeCaptureStartedAt: Date | null
  /** When the detector reported the recorded call as ended. */
  activeCaptureCallEndedAtMs: number | null
  /** The mode that raised the consent surfaces, and so takes them down: the user's setting may differ by then. */
  activeCaptureMode: RecordingMode | null
  /** Who claimed the slot. Every request and audit event of the recording is theirs, whoever is signed in by then. */
  activeCaptureUserId: string | null
  /** Without a backend session nothing was transcribed, and no summary will come. */
  activeCaptureHadSession: boolean
}

export const NO_CAPTURE: Readonly<CaptureFacts> = {
  activeCaptureId: null,
  activeCapture: null,
  activeCaptureStartedAt: null,
  activeCaptureCallEndedAtMs: null,
  activeCaptureMode: null,
  activeCaptureUserId: null,
  activeCaptureHadSession: false,
}

/**
 * Everything that the parts of the orchestrator share. It is touched only from the one event loop, so it needs no lock;
 * but after every wait it may have changed, and whoever waited checks the counter under which it started.
 */
export interface OrchestratorState extends CaptureFacts {
  /** The slot is taken: from a start's claim, before any capture exists, until a stop tears down. */
  recording: boolean
  paused: boolean
  captureTransitionInFlight: boolean
  inFlightStop: StopInFlight | null
  activeSessionId: string | null
  /** Who created the backend session, and so is the only one who may end it. */
  activeSessionUserId: string | null
  lastCallPanel: CallTarget | null

  /** Advanced by every claim, by every tear-down and by `stop`. */
  captureGeneration: number
  /** Only the latest claimant may give the slot back. */
  slotClaimGeneration: number
  /** The claim of a user's start that is still being checked, and may yet be refused. */
  startHoldGeneration: number | null
  /** Advanced by every meeting end, by `stop` and at sign-out. */
  detectionEpoch: number
  /** The epoch of a detection that found the slot taken for the moment, and waits to be decided again. */
  heldOffEpoch: number | null

  /** Notices on their way into Zoom's chat, which the end of the meeting makes pointless. */
  readonly chatNotices: TaskGroup
  readonly survivalTimer: TaskGroup
  readonly noticeKeepalive: TaskGroup
  readonly stopRetryLoop: TaskGroup
  /**
   * The capture layer stops "the" recording, not a named one. So a start, pause or resume that was overtaken by a stop
   * must have undone its work before the next one begins, or it would stop the new recording. Stops never wait for it.
   */
  readonly nativeCaptureLock: Semaphore.Semaphore
}

export const makeOrchestratorState = (runFork: RunFork): OrchestratorState => ({
  ...NO_CAPTURE,
  recording: false,
  paused: false,
  captureTransitionInFlight: false,
  inFlightStop: null,
  activeSessionId: null,
  activeSessionUserId: null,
  lastCallPanel: null,
  captureGeneration: 0,
  slotClaimGeneration: 0,
  startHoldGeneration: null,
  detectionEpoch: 0,
  heldOffEpoch: null,
  chatNotices: makeTaskGroup(runFork),
  survivalTimer: makeTaskGroup(runFork),
  noticeKeepalive: makeTaskGroup(runFork),
  stopRetryLoop: makeTaskGroup(runFork),
  nativeCaptureLock: Semaphore.makeUnsafe(1),
})

/** The detected call that is being recorded, if the capture is of one. */
export const capturedCall = ({ activeCapture }: OrchestratorState): CapturedCall | null =>
  activeCapture?.kind === "detected_call" ? activeCapture : null

export const callTargetPath = ({ sessionId, threadId }: CallTarget): string =>
  `/threads/${encodeURIComponent(threadId)}?sessionId=${encodeURIComponent(sessionId)}&tab=whisper`
