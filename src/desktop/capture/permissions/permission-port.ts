import { Effect } from "effect"
import { deepLinkFor, descriptorFor } from "#contract/capture/permission-descriptors.ts"
import type { PermissionKind, PermissionStatus, Platform } from "#contract/capture/permissions.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import { logDebug, logInfo, logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { OsPermissions } from "../../platform/os-permissions.ts"
import type { ScreenRecordingPromptStore } from "../../shell/storage/file-stores.ts"
import type { PermissionsAddon } from "../native/permissions-addon.ts"
import { isKnownSystemAudioStatus, systemAudioState } from "../relay/capture-health-tracker.ts"
import { RecallPermissionStatus } from "../sdk/recall-events.ts"
import type { RecallEventSource } from "../sdk/recall-sdk-module.ts"
import { makePayloadReader } from "../sdk/sdk-subscription.ts"
import { platformForSdkPermission } from "./raw-media-permissions.ts"
import { makeScreenRecordingGrant } from "./screen-recording-grant.ts"

const FROM_SDK_PERMISSION = new Map<string, PermissionKind>([
  ["microphone", "microphone"],
  ["screen-capture", "screen_recording"],
  ["accessibility", "accessibility"],
])

/** The SDK reports this like a permission, but it says whether the call's sound is being captured. */
const CAPTURE_HEALTH_SDK_PERMISSION = "system-audio"

export interface PermissionPort {
  readonly platform: Platform
  readonly read: (kind: PermissionKind) => PermissionStatus
  readonly request: (kind: PermissionKind) => Effect.Effect<void>
  /** Refreshes the statuses that only the native module can read. */
  readonly refreshAsyncStatuses: Effect.Effect<void>
  readonly openExternal: (url: string) => void
  /** Called when a status may have changed; `read` returns the current one. */
  readonly onStatusEvent: (listener: () => void) => Unsubscribe
  readonly onSystemAudioCaptureHealth: (listener: (status: string) => void) => Unsubscribe
}

export interface PermissionPortDeps {
  readonly recallSdk: RecallEventSource
  readonly os: OsPermissions
  readonly openExternal: (url: string) => void
  readonly platform: Platform
  /** Reports every permission as granted, for the meeting simulation of development builds. */
  readonly simulateAllGranted: boolean
  readonly nativePermissions: PermissionsAddon
  readonly screenRecordingPromptStore: ScreenRecordingPromptStore
  readonly runFork: RunFork
}

const fromMediaAccessStatus = (status: string): PermissionStatus =>
  status === "granted" || status === "denied" || status === "restricted" ? status : "not_determined"

const fromSdkStatus = fromMediaAccessStatus

const logSystemAudioStatus = (status: string, platform: Platform) => {
  const health = systemAudioState(status)
  const message = isKnownSystemAudioStatus(status)
    ? "Recall SDK system-audio status observed on the capture-health channel (operational state, never a permission)"
    : "Recall SDK system-audio status observed on the capture-health channel — status not in the known vocabulary"
  return (health === "stopped" ? logWarning : logInfo)(message, { status, health, platform })
}

/** Reads and requests the permissions in the way that the operating system requires. */
export const makePermissionPort = (deps: PermissionPortDeps): PermissionPort => {
  const { openExternal, os, platform, runFork } = deps
  const statusEvents = makeListenerRegistry()
  const systemAudioStatuses = makeListenerRegistry<string>()

  /** The statuses that the SDK and the prompts reported. macOS may return the old ones until the app restarts. */
  const bridged: Record<PermissionKind, PermissionStatus> = {
    microphone: "not_determined",
    screen_recording: "not_determined",
    accessibility: "not_determined",
  }

  const screenRecording = makeScreenRecordingGrant({
    native: deps.nativePermissions,
    store: deps.screenRecordingPromptStore,
    onRevoked: () => (bridged.screen_recording = "not_determined"),
  })

  const readEvent = makePayloadReader(RecallPermissionStatus, "Rejected malformed permission-status payload", runFork)
  deps.recallSdk.addEventListener("permission-status", (payload) => {
    const event = readEvent(payload)
    if (!event) return
    const { permission, status } = event
    runFork(logInfo("Recall SDK permission-status event received", { permission, status }))
    if (platformForSdkPermission(permission) !== null) return
    if (permission === CAPTURE_HEALTH_SDK_PERMISSION) {
      runFork(logSystemAudioStatus(status, platform))
      systemAudioStatuses.emit(status)
    }
    const kind = FROM_SDK_PERMISSION.get(permission)
    if (kind) bridged[kind] = fromSdkStatus(status)
    statusEvents.emit()
  })

  const read = (kind: PermissionKind): PermissionStatus => {
    if (deps.simulateAllGranted) return "granted"
    switch (descriptorFor(kind, platform).source) {
      case "media-access": {
        const status = fromMediaAccessStatus(os.microphoneStatus())
        if (status !== "not_determined") return status
        // Windows may ask when the microphone is first opened, which Orvo does only if it counts as granted.
        return platform === "win32" ? "granted" : bridged[kind]
      }
      case "native-permissions":
        return bridged[kind] === "granted" ? "granted" : screenRecording.status()
      case "accessibility-trust":
        return os.isAccessibilityTrusted({ prompt: false }) || bridged[kind] === "granted"
          ? "granted"
          : "not_determined"
      case "constant-granted":
        return "granted"
      case "constant-withheld":
        return "not_determined"
    }
  }

  const macosPrompts: Record<PermissionKind, Effect.Effect<void>> = {
    microphone: os.askForMicrophone.pipe(
      Effect.map((granted) => void (bridged.microphone = granted ? "granted" : "denied")),
      Effect.catch(({ message }) => logWarning("Microphone prompt could not be surfaced", { error: message })),
    ),
    screen_recording: screenRecording.request,
    accessibility: Effect.sync(() => {
      bridged.accessibility = os.isAccessibilityTrusted({ prompt: true }) ? "granted" : "not_determined"
    }),
  }

  const request = (permission: PermissionKind) => {
    if (platform === "darwin") return macosPrompts[permission]
    const deepLink = deepLinkFor(permission, platform)
    return deepLink === ""
      ? logDebug("Permission request ignored — not OS-gated on this platform", { permission, platform })
      : Effect.sync(() => openExternal(deepLink))
  }

  return {
    platform,
    read,
    request,
    refreshAsyncStatuses:
      platform === "darwin" ? Effect.map(screenRecording.refresh, () => statusEvents.emit()) : Effect.void,
    openExternal,
    onStatusEvent: statusEvents.add,
    onSystemAudioCaptureHealth: systemAudioStatuses.add,
  }
}
