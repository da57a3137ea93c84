import { Effect, Schema } from "effect"
import { type NativeModuleLoader, nativeModuleLoader } from "../../platform/native-module-loader.ts"
import type { OsPermissions } from "../../platform/os-permissions.ts"
import { decodedOperation, loadNativeModule, type NativeCallError, NO_MODULE } from "./native-addon.ts"

const NotificationAuthorizationStatus = Schema.Literals(["authorized", "denied", "not_determined", "provisional"])
const ScreenRecordingAuthorizationStatus = Schema.Literals(["granted", "not_granted"])

/** Prompts wait for the user. */
const PROMPT_LIMIT = "10 minutes"

type NotificationQuery = () => Effect.Effect<typeof NotificationAuthorizationStatus.Type, NativeCallError>
type ScreenRecordingQuery = () => Effect.Effect<typeof ScreenRecordingAuthorizationStatus.Type, NativeCallError>

export interface PermissionsAddon {
  readonly getNotificationStatus: NotificationQuery
  readonly requestNotificationAuth: NotificationQuery
  /** Never prompts. */
  readonly getScreenRecordingStatus: ScreenRecordingQuery
  readonly requestScreenRecordingAccess: ScreenRecordingQuery
}

export interface PermissionsAddonLoad {
  readonly addon: PermissionsAddon
  readonly isNative: boolean
}

type SystemScreenRecording = Pick<OsPermissions, "askForScreenRecording" | "isScreenRecordingGranted">

/** Asks the system through Electron. Only the notifications' status can't be had that way, and nothing needs it. */
const makeFallbackAddon = (system: SystemScreenRecording): PermissionsAddon => {
  const status = Effect.sync(() => (system.isScreenRecordingGranted() ? "granted" : "not_granted"))
  return {
    getNotificationStatus: () => Effect.succeed("not_determined"),
    requestNotificationAuth: () => Effect.succeed("authorized"),
    getScreenRecordingStatus: () => status,
    requestScreenRecordingAccess: () => Effect.andThen(system.askForScreenRecording, status),
  }
}

export const loadNativePermissionsAddon = (
  system: SystemScreenRecording,
  platform: string = process.platform,
  loader: NativeModuleLoader = nativeModuleLoader,
): PermissionsAddonLoad => {
  const { operation } =
    platform === "darwin" ? loadNativeModule(loader, "permissions", "orvo_permissions.node") : NO_MODULE
  const getNotification = operation("getNotificationStatus")
  const requestNotification = operation("requestNotificationAuth")
  const getScreenRecording = operation("getScreenRecordingStatus")
  const requestScreenRecording = operation("requestScreenRecordingAccess")
  if (!getNotification || !requestNotification || !getScreenRecording || !requestScreenRecording) {
    return { addon: makeFallbackAddon(system), isNative: false }
  }
  return {
    addon: {
      getNotificationStatus: decodedOperation(getNotification, NotificationAuthorizationStatus),
      requestNotificationAuth: decodedOperation(requestNotification, NotificationAuthorizationStatus, PROMPT_LIMIT),
      getScreenRecordingStatus: decodedOperation(getScreenRecording, ScreenRecordingAuthorizationStatus),
      requestScreenRecordingAccess: decodedOperation(
        requestScreenRecording,
        ScreenRecordingAuthorizationStatus,
        PROMPT_LIMIT,
      ),
    },
    isNative: true,
  }
}
