/*
 * Connects call detection, recording, consent and delivery to the backend, and gives the app one
 * hook for start and quit. Detected calls reach the orchestrator, which starts and stops captures
 * through the runtime and hands its results to the call records and outboxes. Those deliver to the
 * backend, and the outboxes keep undelivered entries for the next launch. The order inside
 * `initialize` and `shutdown` matters, since each step relies on the ones before it. A change of
 * token ends the previous user's recording and wakes whatever waits for delivery.
 */
import { Effect, Schema } from "effect"
import { CallEndedPayload } from "#contract/capture/capture-session.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { errorText, logWarning, type WarningLogger } from "../common/log-lines.ts"
import { scheduleTimeout as realTimeout } from "../common/timers.ts"
import { makeDialogPresenter } from "../overlay-control/call-cards/dialog-presenter.ts"
import { BootstrapError, type LifecycleHook } from "../shell/lifecycle-hook.ts"
import { makeCallOrchestrator } from "./orchestrator/call-orchestrator.ts"
import { makeCallOutboxes } from "./outboxes/call-outboxes.ts"
import { makeBackendSessions } from "./pipeline/backend-sessions.ts"
import { makeCallDiagnostics } from "./pipeline/call-diagnostics.ts"
import { registerCaptureChannels } from "./pipeline/capture-channels.ts"
import { makeCaptureLayer } from "./pipeline/capture-layer.ts"
import { makeConsentServices } from "./pipeline/consent-services.ts"
import { makeMeetingContextResolver } from "./pipeline/meeting-context-resolver.ts"
import type { CallPipelineDeps } from "./pipeline/pipeline-deps.ts"
import { makeRecordingHealthSender } from "./pipeline/recording-health-sender.ts"
import { makeZoomServices } from "./pipeline/zoom-services.ts"
import { makeCallRecords } from "./relay/call-records.ts"
import { makeSessionReconciliation } from "./relay/session-reconciliation.ts"
import { makeRecordingRuntime } from "./runtime/recording-runtime.ts"
import { SHUTDOWN_DRAIN_TIMEOUT } from "./runtime/sdk-initialization.ts"
import { makeRecordingNoticeGuard } from "./zoom/recording-notice-guard.ts"

/**
 * A step that runs out of time is given up with a warning and counts as done. The shutdown can
 * therefore go on to its next step instead of hanging.
 */
const withinDrainBudget = (step: Effect.Effect<void>, timedOut: string) =>
  Effect.timeoutOrElse(step, { duration: SHUTDOWN_DRAIN_TIMEOUT, orElse: () => logWarning(timedOut) })

/** Builds everything between the recording SDK and the backend, and ties it to the app's start and quit. */
export const makeCallPipelineHook = (deps: CallPipelineDeps) => {
  const { apiClient, currentUserId, rendererPush, runFork } = deps
  // These clocks are optional in `deps`. Where a call below spreads `deps` and then names one of
  // them, the later key puts the default in place.
  const { monotonicNowMs = () => performance.now(), now = Date.now, scheduleTimeout = realTimeout } = deps
  let isVoiceModeActive = false
  // Logging runs in its own fiber, so callers outside of an effect can use it and don't wait for
  // it.
  const log: WarningLogger = (message, error) =>
    void runFork(logWarning(message, error === undefined ? {} : { error: errorText(error) }))

  const {
    activeWindow,
    audio,
    bindings,
    captureOwner,
    currentCaptureSession,
    detector,
    health,
    stampBackendSessionId,
  } = makeCaptureLayer(deps)
  // Passed as a function because the card needs the state at the moment it is about to appear, not
  // the one at construction.
  const { adHoc, consent, consentCard } = makeConsentServices(deps, () => currentCaptureSession() !== null)
  const diagnostics = makeCallDiagnostics(apiClient, runFork)
  const { chatInjector, identityResolver } = makeZoomServices(deps, diagnostics.reportUnread)
  const { presenter, settleActiveAdHoc } = makeDialogPresenter({ overlay: deps.overlay, runFork })
  const callRecords = makeCallRecords({
    apiClient,
    currentUserId,
    runFork,
    log,
    now,
    monotonicNowMs,
    scheduleTimeout,
  })
  const healthSender = makeRecordingHealthSender({ apiClient, bindings, health, runFork })
  const outboxes = makeCallOutboxes({ ...deps, callRecords, log, scheduleTimeout })
  // The orchestrator's sessions and the reconciliation at launch share this marker. What one run
  // writes for an open session is what the next run reads.
  const marker = makeSessionReconciliation({ store: deps.sessionMarkerStore, currentUserId, log, runFork })
  const recordingNoticeGuard = makeRecordingNoticeGuard({ store: deps.recordingNoticeGuardStore, now })

  const orchestrator = makeCallOrchestrator({
    ...deps,
    monotonicNowMs,
    // The runtime needs the orchestrator and the orchestrator needs the runtime. These functions
    // break the circle by looking up `runtime` only when called. Calling them while the
    // orchestrator is being built would throw, because the constant isn't initialized yet.
    isSdkReady: () => runtime.isReady(),
    checkSdk: () => runtime.checkSdk(),
    meetingDetector: detector,
    activeWindow,
    audio,
    consent,
    adHoc,
    dialogs: presenter,
    chatInjector,
    identityResolver,
    recordingNoticeGuard,
    callRecords,
    consentAudit: outboxes.consentAudit,
    chatNoticeAudit: outboxes.chatNoticeAudit,
    sessions: makeBackendSessions({
      apiClient,
      sessionEnd: outboxes.sessionEnd,
      marker,
      stampBackendSessionId,
    }),
    meetingContext: makeMeetingContextResolver({
      apiClient,
      budget: deps.callResolveBudget,
      reportUnidentifiedCall: diagnostics.reportUnidentifiedCall,
    }),
    reportRecordingHealth: healthSender.sendAfterDelivery,
    // Takes precedence over the function of the same name from `deps`, so the stop is also noted
    // for the health report.
    reportRecordingStopped: (stopped, isOwnerHere) => {
      health.noteStop(stopped)
      deps.reportRecordingStopped(stopped, isOwnerHere)
    },
    reportUnsentZoomTitleRead: diagnostics.reportUnsentZoomTitleRead,
    reportCaptureStartFailure: diagnostics.reportCaptureStartFailure,
    // Encoding throws if the payload doesn't match the schema, so a malformed message doesn't
    // reach the page.
    notifyCallEnded: (payload) => rendererPush.send(IpcChannel.CallEnded, Schema.encodeSync(CallEndedPayload)(payload)),
    navigate: deps.navigateTo,
    hasToken: apiClient.hasToken,
    // Reads the variable at each call. Passing its value would freeze it at false.
    isVoiceModeActive: () => isVoiceModeActive,
  })
  const runtime = makeRecordingRuntime({ ...deps, detector, orchestrator, bindings, health })

  const registerChannels = Effect.try({
    // A throw during registration becomes a `BootstrapError`, which ends `initialize` before the
    // runtime starts.
    try: () =>
      registerCaptureChannels({
        ...deps,
        orchestrator,
        currentCaptureSession,
        monotonicNowMs,
        ensureSdkInitialized: runtime.ensureSdkInitialized,
        setVoiceModeActive: (isActive) => {
          if (isActive === isVoiceModeActive) return // Every thread screen that goes away reports that it is off.
          // Must be set before `decideAgain`, since the orchestrator reads it through
          // `isVoiceModeActive`.
          isVoiceModeActive = isActive
          orchestrator.decideAgain()
        },
      }),
    catch: (error) => new BootstrapError({ message: `Failed to register call-pipeline handlers: ${String(error)}` }),
  })

  // Even an unexpected exception here is only logged. A stale session must not keep the app from
  // starting.
  const endStaleSession = Effect.catchDefect(marker.reconcile(outboxes.sessionEnd.enqueue), (defect) =>
    logWarning("session reconciliation failed", { error: errorText(defect) }),
  )

  const reconcileLater = "read-time staleness guard will reconcile the projection"
  // A stop that began just before the quit may still be under way.
  const stopRecording = Effect.andThen(orchestrator.stopSettled, orchestrator.endActiveRecordingForQuit)
  // The inner handler turns a crash into a warning and the outer one does the same for a timeout.
  // Either way the shutdown continues.
  const drainRecording = withinDrainBudget(
    Effect.catchDefect(stopRecording, (defect) =>
      logWarning(`shutdown: active-recording drain failed; ${reconcileLater}`, { error: errorText(defect) }),
    ),
    `shutdown: active-recording drain timed out; ${reconcileLater}`,
  )

  // Runs when the token subscription reports a change, be it a sign-in, a sign-out or another
  // user.
  const followToken = (): void => {
    // The new decision has to wait until the previous user's recording has ended. The two wakes
    // below don't wait for either.
    runFork(Effect.andThen(orchestrator.endRecordingOfPreviousUser, Effect.sync(orchestrator.decideAgain)))
    callRecords.wake()
    outboxes.wake()
  }

  // Does nothing until `initialize` has subscribed, so a shutdown after a failed start can call it
  // as well.
  let stopFollowingToken = () => {}
  const hook = {
    // Must not wait for the SDK or the backend: the main window opens only after this.
    initialize: Effect.gen(function* () {
      yield* registerChannels
      yield* orchestrator.restoreRefusals
      // Not yielded: the SDK comes up in the background while the steps below go on.
      runtime.start()
      // Loads the stored entries before `endStaleSession` adds to the session-end outbox.
      yield* outboxes.load
      yield* endStaleSession
      yield* recordingNoticeGuard.hydrate
      // Subscribes last, so that a change of token can't wake the outboxes before they are loaded.
      stopFollowingToken = deps.subscribeToToken(followToken)
    }),
    shutdown: Effect.gen(function* () {
      yield* runtime.beginShutdown
      // Only the detection stops here. The SDK sends the last sentence after the stop request, so the relay must go on.
      orchestrator.stopDetecting()
      yield* drainRecording
      // From here on nothing more is relayed. Doing this before the drain would lose the last
      // sentence.
      detector.stop()
      bindings.dispose()
      yield* runtime.settleSdk
      orchestrator.stop()
      orchestrator.stopEndNotices()
      // Both steps share one budget, one after the other. A slow flush leaves the health report
      // only the time that remains.
      yield* withinDrainBudget(
        Effect.andThen(outboxes.flush, healthSender.settled),
        "shutdown: delivery-buffer flush timed out; remaining entries stay on disk for next launch",
      )
      // Conversations are never written to disk, so what is left now is lost.
      callRecords.closeAll()
      stopFollowingToken()
    }),
  } satisfies LifecycleHook

  return {
    hook,
    orchestrator,
    settleActiveAdHoc,
    consentCard,
    detector,
    currentCaptureSession,
    /**
     * Whether the running capture belongs to a user who isn't signed in now. That includes a capture that refused to
     * stop and that the orchestrator no longer tracks.
     */
    isOwnerAway: (): boolean =>
      orchestrator.isOwnerAway() || (currentCaptureSession() !== null && captureOwner() !== currentUserId()),
    ensureRecordingRuntime: runtime.ensureRecordingRuntime,
    onAudioLevel: audio.onAudioLevel,
    onTranscript: audio.onTranscript,
    onCaptureHealth: bindings.onCaptureHealth,
    onSdkError: bindings.onSdkError,
    onRuntimeExitEpisode: runtime.onRuntimeExitEpisode,
    rearmRecordingRuntime: runtime.rearmRecordingRuntime,
    // Without a list of open windows, the answer is that no meeting is detected.
    isMeetingDetected: (): boolean => (detector.openWindows() ?? []).length > 0,
  }
}
export type CallPipeline = ReturnType<typeof makeCallPipelineHook>
