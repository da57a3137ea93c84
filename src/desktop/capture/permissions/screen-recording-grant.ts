import { Clock, Effect, Option } from "effect"
import type { PermissionStatus } from "#contract/capture/permissions.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { ScreenRecordingPromptStore } from "../../shell/storage/file-stores.ts"
import type { PermissionsAddon } from "../native/permissions-addon.ts"

export interface ScreenRecordingGrant {
  readonly status: () => PermissionStatus
  readonly refresh: Effect.Effect<void>
  readonly request: Effect.Effect<void>
}

/**
 * macOS reports only whether screen recording is granted, not whether the user has refused it, and it prompts only
 * once. A marker file distinguishes "never asked" from "denied" across restarts, so that the pages can send the user to
 * the OS settings.
 */
export const makeScreenRecordingGrant = ({
  native,
  onRevoked,
  store,
}: {
  readonly native: Pick<PermissionsAddon, "getScreenRecordingStatus" | "requestScreenRecordingAccess">
  readonly store: ScreenRecordingPromptStore
  readonly onRevoked: () => void
}): ScreenRecordingGrant => {
  let preflightGranted = false
  let markerPresent = false
  let grantConfirmed = false
  let markerRead = false

  // A failed write is ignored: the marker only refines what the pages show, and the status still follows the OS.
  const writeMarker = (field: "promptedAt" | "grantedAt") =>
    Effect.flatMap(Clock.currentTimeMillis, (now) =>
      Effect.ignore(store.write({ promptedAt: null, grantedAt: null, [field]: new Date(now).toISOString() })),
    )

  const readMarkerOnce = Effect.gen(function* () {
    if (markerRead) return
    const marker = Option.getOrNull(yield* Effect.orElseSucceed(store.read, Option.none))
    markerRead = true
    if (marker?.promptedAt) markerPresent = true
    if (marker?.grantedAt) grantConfirmed = true
  })

  const noteGrant = Effect.suspend(() => {
    const markerIsCurrent = grantConfirmed && !markerPresent
    preflightGranted = true
    markerPresent = false
    grantConfirmed = true
    return markerIsCurrent ? Effect.void : writeMarker("grantedAt")
  })

  const noteRefusal = Effect.suspend(() => {
    markerPresent = true
    grantConfirmed = false
    return writeMarker("promptedAt")
  })

  const refresh = Effect.gen(function* () {
    yield* readMarkerOnce
    const grantWasKnown = preflightGranted || grantConfirmed
    // If the call fails, the last known state is kept until the next refresh.
    const answer = yield* Effect.orElseSucceed(native.getScreenRecordingStatus(), () => null)
    if (answer === "granted") yield* noteGrant
    if (answer !== "not_granted") return
    preflightGranted = false
    if (!grantWasKnown) return
    onRevoked()
    yield* noteRefusal
  })

  return {
    status: () => (preflightGranted ? "granted" : markerPresent ? "denied" : "not_determined"),
    refresh,
    request: Effect.suspend(native.requestScreenRecordingAccess).pipe(
      Effect.flatMap((answer) => (answer === "granted" ? noteGrant : noteRefusal)),
      Effect.catch(({ message }) => logWarning("Screen recording prompt could not be surfaced", { error: message })),
    ),
  }
}
