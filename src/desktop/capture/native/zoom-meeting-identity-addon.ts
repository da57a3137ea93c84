import { Effect, Schema } from "effect"
import { type NativeModuleLoader, nativeModuleLoader } from "../../platform/native-module-loader.ts"
import { resolveZoomTarget } from "../zoom/zoom-target.ts"
import { callNative, loadNativeModule, type NativeCallError, NO_MODULE } from "./native-addon.ts"

export const ZoomMeetingIdentityAddonResult = Schema.Literals([
  "ok",
  "busy",
  "zoom-not-running",
  "accessibility-not-trusted",
  "menu-item-unavailable",
  "menu-search-incomplete",
  "deadline-exhausted",
  "clipboard-unchanged",
  "clipboard-uncapturable",
  "topic-not-visible",
  "info-button-unavailable",
  "info-panel-unavailable",
  "link-not-visible",
  "native-error",
])
export type ZoomMeetingIdentityAddonResult = typeof ZoomMeetingIdentityAddonResult.Type

const CopyInviteLinkOutcome = Schema.Struct({
  result: ZoomMeetingIdentityAddonResult,
  url: Schema.NullOr(Schema.String),
  clipboardHoldMs: Schema.Number,
})

const ReadMeetingTopicOutcome = Schema.Struct({
  result: ZoomMeetingIdentityAddonResult,
  topic: Schema.NullOr(Schema.String),
})

/** Its message must not quote the outcome, which may contain a meeting link with its passcode. */
export class MalformedAddonOutcome extends Schema.TaggedError<MalformedAddonOutcome>()("MalformedAddonOutcome", {
  message: Schema.String,
}) {}

/** `deadlineMs` is how long the module may take. */
type ZoomRead<A> = (target: string, deadlineMs: number) => Effect.Effect<A, MalformedAddonOutcome | NativeCallError>

export interface ZoomMeetingIdentityAddon {
  readonly copyInviteLink: ZoomRead<typeof CopyInviteLinkOutcome.Type>
  readonly readMeetingTopic: ZoomRead<typeof ReadMeetingTopicOutcome.Type>
}

export interface ZoomMeetingIdentityAddonLoad {
  readonly addon: ZoomMeetingIdentityAddon
  /** Whether the native module provides both operations. */
  readonly isSupported: boolean
  readonly zoomTarget?: string | undefined
  readonly loadError?: string | undefined
}

/** The module reports by itself that its deadline has passed. */
const DEADLINE_SLACK_MS = 1000

const makeInertZoomMeetingIdentityAddon = (): ZoomMeetingIdentityAddon => ({
  copyInviteLink: () => Effect.succeed({ result: "zoom-not-running", url: null, clipboardHoldMs: 0 }),
  readMeetingTopic: () => Effect.succeed({ result: "zoom-not-running", topic: null }),
})

/**
 * Loads the native module that reads a meeting's link and topic from Zoom. An operation that the module lacks reports
 * that Zoom isn't running.
 */
export const loadNativeZoomMeetingIdentityAddon = (
  platform: string = process.platform,
  loader: NativeModuleLoader = nativeModuleLoader,
): ZoomMeetingIdentityAddonLoad => {
  const zoomTarget = resolveZoomTarget(platform)
  const { isLoaded, loadError, operation } = zoomTarget
    ? loadNativeModule(loader, "zoom-meeting-identity", "orvo_zoom_meeting_identity.node")
    : NO_MODULE

  const wrap = <A>(name: string, outcome: Schema.Codec<A, unknown>): ZoomRead<A> | undefined => {
    const native = operation(name)
    if (!native) return undefined
    const malformed = () => new MalformedAddonOutcome({ message: `${name} returned an outcome its schema rejects` })
    const decode = (answer: unknown) => Effect.mapError(Schema.decodeUnknownEffect(outcome)(answer), malformed)
    return (target, deadlineMs) =>
      Effect.flatMap(callNative(native, deadlineMs + DEADLINE_SLACK_MS, target, deadlineMs), decode)
  }

  const inert = makeInertZoomMeetingIdentityAddon()
  const missing = Object.keys(inert).filter((name) => !operation(name))
  return {
    addon: {
      copyInviteLink: wrap("copyInviteLink", CopyInviteLinkOutcome) ?? inert.copyInviteLink,
      readMeetingTopic: wrap("readMeetingTopic", ReadMeetingTopicOutcome) ?? inert.readMeetingTopic,
    },
    isSupported: missing.length === 0,
    zoomTarget,
    loadError: isLoaded && missing.length > 0 ? `native addon is missing ${missing.join(", ")}` : loadError,
  }
}
