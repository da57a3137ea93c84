import { Duration, Effect } from "effect"
import type { DetectedMeeting } from "#contract/meetings/detected-meeting.ts"
import { logInfo, orWarn } from "../../common/log-lines.ts"
import { makeTaskGroup } from "../../common/task-group.ts"
import type { Discovery } from "../zoom/zoom-identity-read.ts"
import { makeAdHocOffer } from "./ad-hoc-offer.ts"
import type { CallResolution, CallResolver, SettingsReads } from "./call-resolution.ts"
import type { KnownCall } from "./known-calls.ts"
import type { OrchestratorContext } from "./orchestrator-context.ts"
import { type CallReads, decideRecording } from "./recording-rule.ts"
import type { RecordingStarts } from "./recording-starts.ts"
import type { IdentifiedCall, StartIntents } from "./start-intents.ts"
import type { StopRequests } from "./stop-requests.ts"

/** How soon to look again at what nothing announces, such as the end of a remote switch-off. Costs no request. */
const NEXT_LOOK = "15 seconds"
/** A call that is joined early may first be taken for the meeting before in the same room. */
const MAX_EARLY_MS = 10 * 60_000

interface Parts {
  readonly intents: StartIntents
  readonly resolver: CallResolver
  readonly starts: RecordingStarts
  readonly stopRequests: StopRequests
}

/**
 * Decides whether to record the detected call, to ask or to stay idle, and decides again for as long as the call is
 * open. A failed read never starts a recording.
 */
export const makeDetectedCalls = (context: OrchestratorContext, { intents, resolver, starts, stopRequests }: Parts) => {
  const { deps, knownCalls, slot, state } = context
  const adHoc = makeAdHocOffer(deps)
  const decision = makeTaskGroup(deps.runFork)
  const nextLook = makeTaskGroup(deps.runFork)
  let isDetecting = false
  let isAskedAgain = false
  let lastReason: string | null = null
  /** The call whose refused start the user has been told about. */
  let toldAbout: KnownCall | null = null

  const settings: SettingsReads = {
    globalMode: deps.consent.getRecordingMode.pipe(
      orWarn("getRecordingMode failed — declining to auto-record this detection", "unreadable"),
    ),
    adHocBehavior: deps.adHoc.getAdHocBehavior.pipe(
      orWarn("getAdHocBehavior failed — defaulting to ask_every_time", "ask_every_time"),
    ),
  }

  const judge = (call: KnownCall, reads: CallReads | null) =>
    decideRecording({
      userId: deps.currentUserId(),
      ownerId: call.ownerId,
      isRefused: call.refusal !== null,
      isStartRequestedSince: call.refusal !== null && deps.callIntents.lastArmedSeq() > call.refusal.intentSeq,
      begunBy: call.start && call.start.consentSource,
      isVoiceModeActive: deps.isVoiceModeActive(),
      isRecordingEnabled: deps.isRecordingEnabled(),
      isCapturePermitted: deps.permissions.captureBlocked() === null,
      isSdkReady: deps.isSdkReady() && deps.monotonicNowMs() >= state.asleepUntilMs,
      isSlotFree: !slot.isTaken(),
      isAttemptDue: deps.monotonicNowMs() >= call.nextAttemptAtMs,
      reads,
    })

  const lookAgainIn = (delay: Duration.Input): void => {
    nextLook.interrupt()
    nextLook.start(Effect.delay(Effect.sync(decideAgain), delay))
  }

  const wait = ({ nextAttemptAtMs }: KnownCall): void => {
    const untilAttemptMs = nextAttemptAtMs - deps.monotonicNowMs()
    lookAgainIn(untilAttemptMs > 0 ? untilAttemptMs : NEXT_LOOK)
  }

  /**
   * Reads from the Zoom app which meeting this is, where that is possible and not known from an earlier recording.
   * Returns null if the call has ended, or a recording or voice mode has started, during the read.
   */
  const readCall = Effect.fnUntraced(function* (detected: DetectedMeeting, { start }: KnownCall) {
    if (start !== null) {
      const topic = start.discovery && deps.identityResolver.settledTopic(start.discovery)
      return { call: detected, discovery: start.discovery, topic }
    }
    const epoch = state.detectionEpoch
    const discovery: Discovery | null = resolver.shouldDiscover(detected)
      ? yield* deps.identityResolver.discover(detected)
      : null
    const topic = yield* resolver.topicForClassification(detected, discovery)
    if (discovery === null) return { call: detected, discovery, topic }

    const call = resolver.stillTrackedCall(detected, epoch)
    const recordingStarted = call !== null && slot.isTaken()
    const voiceModeStarted = deps.isVoiceModeActive()
    if (call !== null && !recordingStarted && !voiceModeStarted) return { call, discovery, topic }
    yield* logInfo("Zoom identity read returned to a call it no longer decides", {
      callEnded: call === null,
      recordingStarted,
      voiceModeStarted,
    })
    return null
  })

  /** Null when there is nothing to decide. */
  const identify = Effect.fnUntraced(function* (
    detected: DetectedMeeting,
    known: KnownCall,
  ): Effect.fn.Return<IdentifiedCall | null> {
    const { refusal } = known
    const read = yield* readCall(detected, known)
    if (read === null) return null
    const { call, discovery, topic } = read
    const detectedLink = discovery?.zoomLink ?? call.meetingLink
    if (refusal !== null && intents.startArmedSince(detectedLink, refusal) === null) return null
    const resolution = yield* resolver.resolveDetectedMeetingMode(call, settings, discovery, topic)
    return { call, discovery, detectedLink, resolution, refusal }
  })

  const ask = Effect.fnUntraced(function* (known: KnownCall, identified: IdentifiedCall) {
    const userId = deps.currentUserId()
    const assist = yield* adHoc.ask(identified)
    // The end of the session closes the prompt, too, and is no answer.
    if (deps.currentUserId() !== userId) return
    // Nor is closing a prompt that has stayed open after the user started the recording elsewhere.
    if (slot.isTaken()) return wait(known)
    if (assist === null) knownCalls.refuse(known)
    else starts.startRecording(identified.call, detectionOf(identified), assist, "consent_toast")
  })

  const detectionOf = ({ discovery, resolution: { calendarEventId } }: IdentifiedCall) => ({
    discovery,
    calendarEventId,
  })

  const logDecision = (reason: string, { source }: DetectedMeeting): Effect.Effect<void> => {
    if (reason === lastReason) return Effect.void
    lastReason = reason
    return logInfo(reason, { source })
  }

  /** A meeting that isn't recorded here may go on in the time of the next one in its room, or of none. */
  const judgeIdentified = (known: KnownCall, resolution: CallResolution): ReturnType<typeof judge> => {
    const { calendarEventId, isIdentified, mode } = resolution
    const { unrecordedMeeting: earlier } = known
    const now = deps.monotonicNowMs()
    const isOther = earlier !== null && earlier.calendarEventId !== calendarEventId
    if (isOther && !isIdentified) {
      return ["retry", "Recording skipped — it may still be a meeting that isn't recorded here"]
    }
    if (isOther && (calendarEventId === null || now - earlier.foundAtMs > MAX_EARLY_MS)) {
      return ["leave", "Recording skipped — a meeting that isn't recorded here runs over"]
    }
    if (mode === "notetaker") known.unrecordedMeeting = null
    else if (mode !== null && calendarEventId !== null && (earlier === null || isOther)) {
      known.unrecordedMeeting = { calendarEventId, foundAtMs: now }
    }
    return judge(known, resolution)
  }

  const decide = Effect.fnUntraced(function* (detected: DetectedMeeting, known: KnownCall) {
    const [first, firstReason] = judge(known, null)
    if (first !== "read") yield* logDecision(firstReason, detected)
    if (first === "wait" || first === "leave") return wait(known)
    if (first === "record" && known.start !== null) return starts.continueRecording(detected, known.start)
    if (first !== "read") return

    const identified = yield* identify(detected, known)
    const undecided = identified && (yield* intents.applyIntents(identified))
    if (identified === null || undecided === null) {
      return known.refusal === null || knownCalls.isRefusalPresumed() ? wait(known) : undefined
    }
    if (undecided.userDeclined) knownCalls.refuse(known)

    const [then, reason] = judgeIdentified(known, identified.resolution)
    yield* logDecision(reason, detected)
    if (then === "leave" && undecided.refusalNotice !== null && toldAbout !== known) {
      toldAbout = known
      deps.notifications.notify("manual_start_blocked", undecided.refusalNotice)
    }
    if (then === "retry") knownCalls.noteFailure()
    if (then === "retry" || then === "wait") return wait(known)
    if (then === "ask") return yield* ask(known, identified)
    if (then !== "record") return
    if (known.start !== null) return starts.continueRecording(identified.call, known.start)
    const assist = identified.resolution.isImpromptu ? yield* adHoc.attemptAssist() : null
    if (slot.isTaken()) return wait(known)
    starts.startRecording(identified.call, detectionOf(identified), assist)
  })

  /** Decides about the open call, unless that is under way. It is then decided once more afterwards. */
  const decideAgain = (): void => {
    isAskedAgain = true
    if (!isDetecting || decision.isRunning()) return
    decision.start(
      Effect.gen(function* () {
        while (isAskedAgain) {
          isAskedAgain = false
          const detected = deps.meetingDetector.currentMeeting()
          const known = knownCalls.current()
          if (detected === null || known === null) continue
          // The capture may be that of a start which fails later.
          if (state.activeCaptureId === null) yield* decide(detected, known)
          else wait(known)
        }
      }),
    )
  }

  const releaseRead = (): void => {
    state.detectionEpoch++
    deps.identityResolver.release()
  }

  const abandonDecision = (): void => {
    decision.interrupt()
    nextLook.interrupt()
  }

  const abandonCall = (): void => {
    // Before the read is released, because that resumes the decision that waits for it.
    abandonDecision()
    state.chatNotices.interrupt()
    releaseRead()
  }

  return {
    decideAgain,

    start: (): void => {
      isDetecting = true
      knownCalls.expectReports()
    },
    stop: (): void => {
      isDetecting = false
      abandonCall()
    },

    handleDetected: (detected: DetectedMeeting): void => {
      lastReason = null
      knownCalls.noteDetected(detected)
      decideAgain()
    },

    /** Called at sign-out: one user's calendar and settings must not start a recording for the next user. */
    releaseCallIdentity: (): void => {
      abandonDecision()
      releaseRead()
      lookAgainIn(NEXT_LOOK)
    },

    handleEnded: (ended: DetectedMeeting): void => {
      abandonCall()
      knownCalls.noteEnded(ended)
      stopRequests.stopInBackground("meeting_ended", "handleEnded")
    },

    handleStopped: (): void => {
      if (state.interruption !== null && !state.recording) knownCalls.noteFailure()
      decideAgain()
    },
  }
}
