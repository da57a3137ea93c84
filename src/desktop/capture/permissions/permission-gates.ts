import { allGranted, bootGatePermissionsFor, capturePermissionsFor } from "#contract/capture/permission-descriptors.ts"
import type { PermissionKind, PermissionSnapshot, Platform } from "#contract/capture/permissions.ts"
import type { TrayState } from "#contract/overlay/tray.ts"

const CAPTURE_PERMISSIONS = ["microphone", "screen_recording"] as const
export type CapturePermission = (typeof CAPTURE_PERMISSIONS)[number]

export const firstMissingCapture = (snapshot: PermissionSnapshot, platform: Platform): CapturePermission | null =>
  CAPTURE_PERMISSIONS.find((kind) => capturePermissionsFor(platform).includes(kind) && snapshot[kind] !== "granted") ??
  null

export const firstMissingBootGate = (snapshot: PermissionSnapshot, platform: Platform): PermissionKind | null =>
  bootGatePermissionsFor(platform).find((kind) => snapshot[kind] !== "granted") ?? null

export const trayStateFor = (snapshot: PermissionSnapshot, platform: Platform): TrayState =>
  allGranted(snapshot, capturePermissionsFor(platform)) ? "idle" : "no_audio_access"
