import { Effect } from "effect"
import type { Platform, ScreenRecordingPromptState } from "#contract/capture/permissions.ts"
import type { MicrophonePromptError, OsPermissions } from "../../platform/os-permissions.ts"
import { makeMemoryStore } from "../../shell/storage/memory-store.fixture.ts"
import { loaderOf } from "../native/native-modules.fixture.ts"
import { loadNativePermissionsAddon } from "../native/permissions-addon.ts"
import type { makeLocalSdk } from "../sdk/local-sdk.fixture.ts"
import { makePermissionPort } from "./permission-port.ts"

/** The permissions that the OS grants, and the user's answers to its prompts. A test can change them at any time. */
export const makeMachine = (granted: boolean) => ({
  microphone: granted ? "granted" : "not-determined",
  screenRecording: granted ? "granted" : "not_granted",
  accessibility: granted,
  hasNativeModule: true,
  microphonePrompt: Effect.succeed(true) as Effect.Effect<boolean, MicrophonePromptError>,
  accessibilityPrompts: 0,
  opened: [] as Array<string>,
  marker: makeMemoryStore<ScreenRecordingPromptState, never>(),
})
export type Machine = ReturnType<typeof makeMachine>

/** The app's real permission port on such a machine. */
export const makeLocalPort = (
  { recallSdk, runFork }: ReturnType<typeof makeLocalSdk>,
  platform: Platform,
  machine: Machine,
  simulateAllGranted = false,
) => {
  const module = {
    getNotificationStatus: async () => "denied",
    requestNotificationAuth: async () => "denied",
    getScreenRecordingStatus: async () => machine.screenRecording,
    requestScreenRecordingAccess: async () => machine.screenRecording,
  }
  const os: OsPermissions = {
    microphoneStatus: () => machine.microphone,
    askForMicrophone: Effect.suspend(() => machine.microphonePrompt),
    isAccessibilityTrusted: ({ prompt }) => {
      if (prompt) machine.accessibilityPrompts++
      return machine.accessibility
    },
    isScreenRecordingGranted: () => machine.screenRecording === "granted",
    askForScreenRecording: Effect.void,
  }
  const loader = loaderOf(machine.hasNativeModule ? { "orvo_permissions.node": module } : {})
  return makePermissionPort({
    recallSdk,
    os,
    openExternal: (url) => machine.opened.push(url),
    platform,
    simulateAllGranted,
    nativePermissions: loadNativePermissionsAddon(os, platform, loader).addon,
    screenRecordingPromptStore: machine.marker,
    runFork,
  })
}
