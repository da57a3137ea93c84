import { Effect, Schema } from "effect"
import { type NativeModuleLoader, nativeModuleLoader } from "../../platform/native-module-loader.ts"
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

/** Grants what it is asked for, so that a build without the module gets past the permission screens. */
const makeInertPermissionsAddon = (): PermissionsAddon => {
  let screenRecordingRequested = false
  return {
    getNotificationStatus: () => Effect.succeed("not_determined"),
    requestNotificationAuth: () => Effect.succeed("authorized"),
    getScreenRecordingStatus: () => Effect.sync(() => (screenRecordingRequested ? "granted" : "not_granted")),
    requestScreenRecordingAccess: () =>
      Effect.sync(() => {
        screenRecordingRequested = true
        return "granted"
      }),
  }
}

export const loadNativePermissionsAddon = (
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
    return { addon: makeInertPermissionsAddon(), isNative: false }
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
