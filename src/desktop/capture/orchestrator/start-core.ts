import { Effect, Result } from "effect"
import type { ConsentSource } from "#contract/capture/audit-events.ts"
import { RECORDING_SESSION_NOT_FOUND_TAG } from "#contract/backend/backend-errors.ts"
import type { CaptureSession } from "#contract/capture/capture-session.ts"
import type { DetectedMeeting } from "#contract/meetings/detected-meeting.ts"
import type { RecordingMode } from "#contract/capture/recording-mode.ts"
import { logError, logInfo, logWarning, NONE, orLogCrash, orWarn } from "../../common/log-lines.ts"
import type { DesktopSessionResponse } from "../../shell/backend/api-answers.ts"
import type { DesktopSessionInput } from "../../shell/backend/api-bodies.ts"
import type { Assist } from "../../shell/backend/assist-registry.ts"
import { sendingAs } from "../../shell/backend/record-owner.ts"
import type { Discovery } from "../zoom/zoom-identity-read.ts"
import {
  CALL_PLATFORMS,
  type DetectedPlatform,
  identityLink,
  meetingContextFrom,
  namesUnknownPlatform,
  platformFor,
} from "./call-identity.ts"
import { zoomIdentityOf } from "./call-resolution.ts"
import type { OrchestratorContext } from "./orchestrator-context.ts"
import { callTargetPath } from "./orchestrator-state.ts"
import { makeRecordingNotice, noticeIdentityOf } from "./recording-notice.ts"
import type { RecordingStop } from "./recording-stop.ts"

const SESSION_CREATE_RETRY_DELAY = "1 second"
const ASSIST_SURVIVAL_THRESHOLD = "5 minutes"

export interface StartInput {
  /** The claim under which this start runs. */
  readonly generation: number
  /** Null for a recording of the desktop's sound that belongs to no detected call. */
  readonly call: DetectedMeeting | null
  readonly discovery: Discovery | null
  readonly mode: RecordingMode
  readonly threadId: string | null
  readonly workspaceId: string | null
  readonly calendarEventId: string | null
  /** The event that detection resolved the call to; absent when detection had no part in the start. */
  readonly detectedCalendarEventId?: string | null
  /** Whether the start is rolled back if its backend session can't be created. */
  readonly sessionRequired: boolean
  readonly sessionCreateRetries: number
  readonly consentSource: ConsentSource
  readonly assist: Assist | null
  /** Whether this records the rest of a call whose recording was interrupted. */
  readonly continues: boolean
}

type SessionFailureCause = "not_owned" | "backend_error"

export type StartResult =
  | { readonly kind: "started"; readonly session: CaptureSession }
  | { readonly kind: "capture_failed" }
  | { readonly kind: "superseded" }
  | { readonly kind: "session_failed"; readonly cause: SessionFailureCause }

const linksOf = ({ call, discovery }: StartInput) => ({
  sdkLink: call?.meetingLink ?? null,
  zoomLink: discovery?.zoomLink ?? null,
  recallWindowId: call?.recallWindowId ?? null,
})

const detectPlatform = (call: DetectedMeeting | null): Effect.Effect<DetectedPlatform> => {
  if (call === null) return Effect.succeed("unknown")
  if (!namesUnknownPlatform(call)) return Effect.succeed(platformFor(call))
  return logWarning("Unrecognized detection-SDK platform — falling back to the link", {
    sdkPlatform: call.platform,
    windowId: call.recallWindowId ?? NONE,
  }).pipe(Effect.as(platformFor(call)))
}

/**
 * Starts every recording except the practice call: capture, consent, backend session, thread, notice, in that order.
 * Never interrupt it: only a start that runs to its end cleans up what a stop in between has orphaned.
 */
export const makeStartCore = (context: OrchestratorContext, { stopRecording, takeInterruption }: RecordingStop) => {
  const { audit, backendSession, deps, feeds, knownCalls, native, slot, state, tray } = context
  const postRecordingNotice = makeRecordingNotice(state, slot, audit, deps)

  const adoptCapture = (input: StartInput, capture: CaptureSession): void => {
    state.activeCaptureId = capture.id
    state.activeCaptureStartedAt = new Date(deps.now())
    state.transcriptBeganAt = capture.startedAt
    state.activeCaptureCallEndedAtMs = null
    state.activeCaptureMode = input.mode
    state.activeCapture =
      input.call === null
        ? { kind: "context_free" }
        : { kind: "detected_call", ...linksOf(input), calendarEventId: input.calendarEventId }
    const known = input.call && knownCalls.current()
    if (known !== null) knownCalls.noteStarted(known, input, state.activeCaptureUserId)
    tray.settleTrayRecordingState("active")
    deps.consent.fireCallStartConsent({ mode: input.mode })
    audit.fireConsentAudit("granted", input.consentSource)
  }

  const sessionParams = Effect.fnUntraced(function* (
    input: StartInput,
    capture: CaptureSession,
    platform: DetectedPlatform,
  ): Effect.fn.Return<DesktopSessionInput> {
    const { calendarEventId, call, detectedCalendarEventId, discovery, threadId, workspaceId } = input
    const topic = discovery && deps.identityResolver.settledTopic(discovery)
    if (discovery !== null && topic === null) {
      yield* logInfo("Zoom topic still being read at session create; created without it", { topicLateForCreate: true })
    }
    return {
      threadId,
      workspaceId,
      recallWindowId: call?.recallWindowId ?? null,
      meetingTitle: call?.title ?? null,
      meetingLink: call?.meetingLink ?? null,
      zoomIdentity: zoomIdentityOf(discovery, topic),
      recallSdkUploadId: capture.id,
      platform: CALL_PLATFORMS[platform],
      zoomTitle: topic?.title ?? null,
      ...(detectedCalendarEventId === undefined ? {} : { detectedCalendarEventId }),
      calendarEventId,
      captureMode: capture.captureMode ?? null,
      captureWindowSource: capture.captureWindowSource ?? null,
    }
  })

  const createSession = (
    params: DesktopSessionInput,
    retries: number,
  ): Effect.Effect<DesktopSessionResponse, SessionFailureCause> =>
    Effect.catch(deps.sessions.create(params), ({ errorTag, message, status }) => {
      const about = {
        calendarEventId: params.calendarEventId ?? NONE,
        threadId: params.threadId ?? NONE,
        error: message,
      }
      if (status === 503 && retries > 0) {
        return logWarning("desktop session create refused as unavailable — retrying", about).pipe(
          Effect.andThen(Effect.sleep(SESSION_CREATE_RETRY_DELAY)),
          Effect.andThen(() => createSession(params, retries - 1)),
        )
      }
      return logError("desktop session create failed", {
        ...about,
        status: status ?? NONE,
        errorTag: errorTag ?? NONE,
      }).pipe(
        Effect.andThen(
          Effect.fail<SessionFailureCause>(
            errorTag === RECORDING_SESSION_NOT_FOUND_TAG ? "not_owned" : "backend_error",
          ),
        ),
      )
    })

  /** Undoes a start without a session. The consent banner and card stay for as long as the microphone may be on. */
  const rollBack = Effect.fnUntraced(function* ({ generation, mode }: StartInput) {
    audit.fireConsentAudit("revoked", "session_create_failed")
    const retract = Effect.sync(() => deps.consent.fireCallStartFailedConsent(mode))
    const isStopped = yield* native.stopStray("orphaned-capture rollback: stopCapture failed", retract)
    // Otherwise a stop has torn the recording down meanwhile, and the state may belong to another start.
    if (slot.holdsCaptureOf(generation)) {
      slot.tearDown()
      if (isStopped) yield* retract
      tray.settleTrayRecordingState("idle")
    }
    yield* logInfo("orphaned-capture rollback: consent surfaces", {
      consentSurfaces: isStopped ? "retracted" : "kept_up",
    })
  })

  const startSurvivalTimer = (generation: number, { assistId, assistType, surface }: Assist): void =>
    state.survivalTimer.start(
      Effect.gen(function* () {
        yield* Effect.sleep(ASSIST_SURVIVAL_THRESHOLD)
        if (!slot.isLive(generation)) return
        yield* sendingAs(state.activeCaptureUserId, deps.assist.reportSucceeded(assistId, assistType, surface))
      }),
    )

  const openCallThread = Effect.fnUntraced(function* (
    input: StartInput,
    { sessionId, threadId }: DesktopSessionResponse,
    isThreadShown: boolean,
  ) {
    if (!isThreadShown) {
      yield* deps.sessions
        .startWhisper({ botSessionId: sessionId, meetingLink: identityLink(linksOf(input)) ?? "", threadId })
        .pipe(orWarn("whisper session start failed", undefined))
    }
    if (state.activeSessionId !== sessionId || !slot.isLive(input.generation)) return
    if (threadId === null) {
      return yield* logWarning("desktop session has no thread; skipping panel deep-link", { sessionId })
    }
    state.lastCallPanel = { threadId, sessionId }
    if (slot.isOwnerAway()) return
    yield* Effect.sync(() => {
      if (!isThreadShown) deps.navigate(callTargetPath({ threadId, sessionId }))
      deps.onActiveCallTargetReady()
    }).pipe(orLogCrash("opening the call's thread failed"))
  })

  const continueWith = Effect.fnUntraced(function* (
    input: StartInput,
    session: DesktopSessionResponse | null,
    platform: DetectedPlatform,
    isThreadShown: boolean,
  ) {
    const { generation, mode } = input
    const userId = state.activeCaptureUserId
    const links = linksOf(input)
    // Removed from the registry even if another assist takes precedence, so that no later call is credited with it.
    const reminderAssist = deps.assistRegistry.takeForSession(identityLink(links))
    const assist = input.assist ?? reminderAssist
    if (assist !== null) startSurvivalTimer(generation, assist)
    if (session !== null) {
      deps.sessions.markActive(session.sessionId, userId)
      state.activeThreadId = session.threadId
      backendSession.bind(session.sessionId, generation)
      // The recording was paused before its session existed, so the backend doesn't know about the pause.
      if (state.paused && !state.captureTransitionInFlight) yield* deps.sessions.pause(session.sessionId)
      yield* openCallThread(input, session, isThreadShown)
    }
    if (!slot.isLive(generation)) return
    const sessionId = session?.sessionId ?? null
    yield* postRecordingNotice({ identity: noticeIdentityOf(links), platform, mode, sessionId, userId, generation })
  })

  const runStartCore = Effect.fnUntraced(function* (
    input: StartInput,
    userId: string | null,
  ): Effect.fn.Return<StartResult> {
    const { call, generation } = input
    const platform = yield* detectPlatform(call)
    const interrupted = yield* takeInterruption(input.continues)
    const started = yield* Effect.result(
      native.start(
        call && meetingContextFrom(call, linksOf(input).zoomLink),
        generation,
        () => feeds.hold(generation),
        interrupted && { startedAt: interrupted.startedAt, backendSessionId: interrupted.session.sessionId },
      ),
    )
    if (Result.isFailure(started)) {
      yield* logError("audio capture failed", { error: started.failure.message })
      if (slot.isCurrent(generation)) tray.settleTrayRecordingState("error")
      feeds.release(generation)
      return { kind: "capture_failed" }
    }
    const capture = started.success
    if (capture === null) {
      feeds.release(generation)
      return { kind: "superseded" }
    }

    adoptCapture(input, capture)
    const created = yield* Effect.result(
      interrupted === null
        ? Effect.flatMap(sessionParams(input, capture, platform), (params) =>
            createSession(params, input.sessionCreateRetries),
          )
        : Effect.succeed(interrupted.session),
    )
    const session = Result.getOrNull(created)
    // A stop that couldn't end the capture keeps the generation but releases the feeds, so both are checked.
    if (!slot.isCurrent(generation) || !feeds.isHeldFor(generation)) {
      if (session !== null && interrupted === null) deps.sessions.end(session.sessionId, userId)
      feeds.release(generation)
      if (slot.holdsCaptureOf(generation)) yield* stopRecording("manual_stop")
      return { kind: "superseded" }
    }
    if (session === null) feeds.release(generation)
    if (Result.isFailure(created) && input.sessionRequired) {
      yield* rollBack(input)
      return { kind: "session_failed", cause: created.failure }
    }
    state.interruption = null
    yield* continueWith(input, session, platform, interrupted?.isThreadShown ?? false)
    return { kind: "started", session: capture }
  })

  return (input: StartInput): Effect.Effect<StartResult> =>
    Effect.suspend(() => sendingAs(state.activeCaptureUserId, runStartCore(input, state.activeCaptureUserId)))
}
