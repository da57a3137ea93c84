import { Effect, Fiber } from "effect"
import type { DetectedMeeting } from "#contract/meetings/detected-meeting.ts"
import type { CallResolveContext } from "#contract/common/observed-values.ts"
import { type AdHocBehavior, type RecordingMode, resolveEffectiveMode } from "#contract/capture/recording-mode.ts"
import { hasCallEvidence, NOT_READ, zoomIdentityFromRead } from "#contract/meetings/zoom-identity.ts"
import { logDebug } from "../../common/log-lines.ts"
import { type Discovery, type TopicRead, UNREAD_TOPIC } from "../zoom/zoom-identity-read.ts"
import { CALL_PLATFORMS, platformFor, resolveIsImpromptu } from "./call-identity.ts"
import { NO_MEETING_CONTEXT, type UnidentifiedReason } from "./collaborators.ts"
import type { OrchestratorContext } from "./orchestrator-context.ts"
import type { CallReads } from "./recording-rule.ts"

export interface CallResolution extends CallReads {
  readonly calendarEventId: string | null
  readonly unidentified: UnidentifiedReason | null
}

export interface SettingsReads {
  readonly globalMode: Effect.Effect<RecordingMode | "unreadable" | null>
  readonly adHocBehavior: Effect.Effect<AdHocBehavior>
}

export const NO_SETTINGS: SettingsReads = {
  globalMode: Effect.succeed(null),
  adHocBehavior: Effect.succeed("ask_every_time"),
}

export const zoomIdentityOf = (discovery: Discovery | null, topic: TopicRead | null) =>
  discovery === null ? NOT_READ : zoomIdentityFromRead(discovery.zoomLink, topic?.title ?? null)

const isZoomAppCall = (meeting: DetectedMeeting) => meeting.source === "app_call" && platformFor(meeting) === "zoom"

/** Finds out which meeting a detected call is: from the Zoom app, if that is possible, and then from the calendar. */
export const makeCallResolution = ({ deps, state }: OrchestratorContext) => ({
  shouldDiscover: (meeting: DetectedMeeting): boolean =>
    isZoomAppCall(meeting) &&
    deps.identityResolver.isSupported &&
    deps.isRecordingEnabled() &&
    !deps.isVoiceModeActive(),

  /** Returns the call after a read that took seconds, in case its window has changed, or null if it has ended. */
  stillTrackedCall: (detected: DetectedMeeting, epoch: number): DetectedMeeting | null => {
    const tracked = deps.meetingDetector.currentMeeting()
    if (state.detectionEpoch !== epoch || tracked === null) return null
    const { recallWindowId } = tracked
    return recallWindowId === detected.recallWindowId ? detected : { ...detected, recallWindowId }
  },

  topicForClassification: (meeting: DetectedMeeting, discovery: Discovery | null): Effect.Effect<TopicRead | null> => {
    if (discovery === null) return Effect.succeed(isZoomAppCall(meeting) ? UNREAD_TOPIC : null)
    return discovery.yieldedEvidence ? Effect.succeed(null) : deps.identityResolver.topic(discovery)
  },

  /** Reads the settings while the calendar is searched, and only those that matter: the call has already begun. */
  resolveDetectedMeetingMode: Effect.fnUntraced(function* (
    meeting: DetectedMeeting,
    settings: SettingsReads,
    discovery: Discovery | null,
    topic: TopicRead | null,
    resolveContext: CallResolveContext = "detection",
  ): Effect.fn.Return<CallResolution> {
    const evidence = {
      meetingLink: meeting.meetingLink,
      zoomIdentity: zoomIdentityOf(discovery, topic),
      recallTitle: meeting.title,
      zoomTitle: topic?.title ?? null,
      zoomTitleReadOutcome: topic?.outcome ?? null,
      platform: CALL_PLATFORMS[platformFor(meeting)],
    }
    const hasEvidence = hasCallEvidence(evidence)
    const modeRead = yield* Effect.forkChild(settings.globalMode, { startImmediately: true })
    const { calendarEventId, matched, override, unidentified } = hasEvidence
      ? yield* deps.meetingContext.resolve(evidence, resolveContext)
      : NO_MEETING_CONTEXT

    const backendSawIt = hasEvidence && unidentified !== "timeout" && unidentified !== "request_failed"
    if (topic !== null && topic.outcome !== "ok" && !backendSawIt) deps.reportUnsentZoomTitleRead(topic.outcome)
    if (meeting.source === "calendar" && !hasEvidence) {
      yield* logDebug("Calendar meeting has no link or title — per-meeting recording override cannot be resolved")
    }
    const isImpromptu = resolveIsImpromptu(meeting, matched)
    const isIdentified = unidentified === null
    const [globalMode, adHocBehavior] = yield* Effect.all(
      [
        override === null ? Fiber.join(modeRead) : Effect.as(Fiber.interrupt(modeRead), null),
        isImpromptu && isIdentified ? settings.adHocBehavior : NO_SETTINGS.adHocBehavior,
      ],
      { concurrency: "unbounded" },
    )
    return {
      mode: resolveEffectiveMode(globalMode === "unreadable" ? null : globalMode, override),
      couldReadMode: globalMode !== "unreadable",
      isImpromptu,
      isIdentified,
      adHocBehavior,
      calendarEventId,
      unidentified,
    }
  }),
})
export type CallResolver = ReturnType<typeof makeCallResolution>
