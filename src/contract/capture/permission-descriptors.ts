import { PermissionKind, type PermissionSnapshot, type Platform } from "./permissions.ts"

/** How one permission behaves on one operating system. The main process and the permission screens share the table. */
export interface PermissionDescriptor {
  /** Where the desktop app reads the status. */
  readonly source:
    | "media-access"
    | "native-permissions"
    | "accessibility-trust"
    | "constant-granted"
    | "constant-withheld"
  /** The permission's page in the OS settings; empty when there is none. */
  readonly deepLink: string
  readonly grantMethod: "os-prompt" | "system-settings"
  /** Onboarding asks for it. */
  readonly gatesLaunch: boolean
  /** No recording starts or goes on without it. */
  readonly blocksCapture: boolean
  /** The recording SDK is not started without it. */
  readonly gatesBoot: boolean
  readonly settingsGrantMayNeedRelaunch: boolean
}

type Descriptors = Readonly<Record<PermissionKind, PermissionDescriptor>>

export const MACOS_SETTINGS_PREFIX = "x-apple.systempreferences:com.apple.preference.security?"
export const WINDOWS_MICROPHONE_SETTINGS_DEEP_LINK = "ms-settings:privacy-microphone"

export const ALL_PERMISSION_KINDS: ReadonlyArray<PermissionKind> = PermissionKind.literals

export const ALL_GRANTED_SNAPSHOT: PermissionSnapshot = {
  microphone: "granted",
  screen_recording: "granted",
  accessibility: "granted",
}

const UNGATED: PermissionDescriptor = {
  source: "constant-granted",
  deepLink: "",
  grantMethod: "system-settings",
  gatesLaunch: false,
  blocksCapture: false,
  gatesBoot: false,
  settingsGrantMayNeedRelaunch: false,
}

/** On a system whose permissions can't be read, nothing is recorded. */
const UNKNOWN_HOST_DESCRIPTOR: PermissionDescriptor = { ...UNGATED, source: "constant-withheld", blocksCapture: true }

const UNGATED_DESCRIPTORS: Descriptors = { microphone: UNGATED, screen_recording: UNGATED, accessibility: UNGATED }

const DARWIN_DESCRIPTORS: Descriptors = {
  microphone: {
    source: "media-access",
    deepLink: `${MACOS_SETTINGS_PREFIX}Privacy_Microphone`,
    grantMethod: "os-prompt",
    gatesLaunch: true,
    blocksCapture: true,
    gatesBoot: false,
    settingsGrantMayNeedRelaunch: false,
  },
  screen_recording: {
    source: "native-permissions",
    deepLink: `${MACOS_SETTINGS_PREFIX}Privacy_ScreenCapture`,
    grantMethod: "os-prompt",
    gatesLaunch: true,
    blocksCapture: true,
    gatesBoot: true,
    settingsGrantMayNeedRelaunch: true,
  },
  accessibility: {
    source: "accessibility-trust",
    deepLink: `${MACOS_SETTINGS_PREFIX}Privacy_Accessibility`,
    grantMethod: "system-settings",
    gatesLaunch: true,
    blocksCapture: false,
    gatesBoot: true,
    settingsGrantMayNeedRelaunch: false,
  },
}

const WIN32_DESCRIPTORS: Descriptors = {
  ...UNGATED_DESCRIPTORS,
  microphone: {
    source: "media-access",
    deepLink: WINDOWS_MICROPHONE_SETTINGS_DEEP_LINK,
    grantMethod: "system-settings",
    gatesLaunch: true,
    blocksCapture: true,
    gatesBoot: true,
    settingsGrantMayNeedRelaunch: false,
  },
}

const UNKNOWN_DESCRIPTORS: Descriptors = {
  microphone: UNKNOWN_HOST_DESCRIPTOR,
  screen_recording: UNKNOWN_HOST_DESCRIPTOR,
  accessibility: UNGATED,
}

export const PERMISSION_DESCRIPTORS: Readonly<Record<Platform, Descriptors>> = {
  darwin: DARWIN_DESCRIPTORS,
  win32: WIN32_DESCRIPTORS,
  linux: UNGATED_DESCRIPTORS,
  unknown: UNKNOWN_DESCRIPTORS,
}

export const descriptorFor = (kind: PermissionKind, platform: Platform): PermissionDescriptor =>
  PERMISSION_DESCRIPTORS[platform][kind]

export const deepLinkFor = (kind: PermissionKind, platform: Platform): string => descriptorFor(kind, platform).deepLink

export const kindsWhere = (
  platform: Platform,
  predicate: (descriptor: PermissionDescriptor) => boolean,
): ReadonlyArray<PermissionKind> => ALL_PERMISSION_KINDS.filter((kind) => predicate(descriptorFor(kind, platform)))

/** The permissions that the app needs for anything on the platform, in the order in which it asks for them. */
export const permissionOrderFor = (platform: Platform): ReadonlyArray<PermissionKind> =>
  kindsWhere(platform, ({ blocksCapture, gatesBoot, gatesLaunch }) => gatesLaunch || blocksCapture || gatesBoot)

export const launchGatePermissionsFor = (platform: Platform): ReadonlyArray<PermissionKind> =>
  kindsWhere(platform, ({ gatesLaunch }) => gatesLaunch)

export const capturePermissionsFor = (platform: Platform): ReadonlyArray<PermissionKind> =>
  kindsWhere(platform, ({ blocksCapture }) => blocksCapture)

export const bootGatePermissionsFor = (platform: Platform): ReadonlyArray<PermissionKind> =>
  kindsWhere(platform, ({ gatesBoot }) => gatesBoot)

export const platformUsesOsPrompts = (platform: Platform): boolean =>
  permissionOrderFor(platform).some((kind) => descriptorFor(kind, platform).grantMethod === "os-prompt")

export const allGranted = (snapshot: PermissionSnapshot, kinds: ReadonlyArray<PermissionKind>): boolean =>
  kinds.every((kind) => snapshot[kind] === "granted")

export const allPermissionsGranted = (snapshot: PermissionSnapshot): boolean =>
  allGranted(snapshot, ALL_PERMISSION_KINDS)
