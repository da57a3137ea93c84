import { Effect, Schema } from "effect"
import { CaptureStartWindowSource, DesktopCaptureMode, StopReason } from "../capture/capture-session.ts"
import { knownOr, textUpTo } from "./field-kinds.ts"
import { CallPlatform } from "../meetings/meeting-platform.ts"
import { ZoomTitleReadOutcome } from "../meetings/zoom-identity.ts"

// A desktop app may be newer than the backend. One value that the backend doesn't know must not cost the whole report.

/** Decodes a short text that isn't in the set as null instead of failing. */
export const observedOrNull = <A extends string>(set: Schema.Codec<A>) =>
  knownOr<A | null>(Schema.NullOr(textUpTo(64)), Schema.NullOr(set), null)

export const ObservedCallPlatform = observedOrNull(CallPlatform)
export const ObservedCaptureMode = observedOrNull(DesktopCaptureMode)
export const ObservedWindowSource = observedOrNull(CaptureStartWindowSource)
export const ObservedOsPlatform = observedOrNull(Schema.Literals(["darwin", "win32", "linux"]))
export const ObservedStopReason = observedOrNull(StopReason)
export const ObservedZoomTitleReadOutcome = observedOrNull(ZoomTitleReadOutcome)

export const ENVIRONMENT_TOKEN_PATTERN = /^[\w.\-+]{1,64}$/

/** The version of the operating system or of the recording SDK, or the processor's architecture. */
export const EnvironmentToken = knownOr(
  Schema.NullOr(textUpTo(256)),
  Schema.NullOr(Schema.String.check(Schema.isPattern(ENVIRONMENT_TOKEN_PATTERN))),
  null,
)

export const CallResolveContext = Schema.Literals(["detection", "manual_start"])
export type CallResolveContext = typeof CallResolveContext.Type

export const ObservedCallResolveContext = knownOr(textUpTo(64), CallResolveContext, "detection").pipe(
  Schema.withDecodingDefaultKey(Effect.succeed("detection")),
)
