import { mkdirSync, writeFileSync } from "node:fs"
import { createRequire, Module } from "node:module"
import { join } from "node:path"
import { callWindows } from "./calls.ts"
import { desktop, showNotification } from "./desktop.ts"
import type { Platform } from "./privacy.ts"
import { setting } from "./setting.ts"
import { privacy } from "./system-privacy.ts"

const ZOOM_TARGETS: Partial<Record<Platform, string>> = { darwin: "us.zoom.xos", win32: "Zoom.exe" }

/** Returns the current Zoom call, or the result code for the reason why there is none. */
const reachZoom = (target: string) => {
  if (privacy.statusOf("accessibility") !== "granted") return { result: "accessibility-not-trusted" }
  const call = callWindows().find(({ platform }) => platform === "zoom")
  return call && target === ZOOM_TARGETS[setting.platform] ? { result: "ok", call } : { result: "zoom-not-running" }
}

const chatInjection = {
  injectChat: async (target: string, message: string) => {
    const { call, result } = reachZoom(target)
    if (call) {
      desktop.meetingChat.push(message)
      showNotification({ title: "Meeting chat", body: message })
    }
    return result
  },
}

const zoomMeetingIdentity = {
  copyInviteLink: async (target: string) => {
    const { call, result } = reachZoom(target)
    return { result: call?.url === null ? "menu-item-unavailable" : result, url: call?.url ?? null, clipboardHoldMs: 0 }
  },
  readMeetingTopic: async (target: string) => {
    const { call, result } = reachZoom(target)
    return { result, topic: call?.title ?? null }
  },
}

const screenAnswer = (isGranted: boolean) => (isGranted ? "granted" : "not_granted")

const permissions = {
  // The local desktop always allows notifications.
  getNotificationStatus: async () => "authorized",
  requestNotificationAuth: async () => "authorized",
  getScreenRecordingStatus: async () => screenAnswer(privacy.statusOf("screen") === "granted"),
  requestScreenRecordingAccess: async () => screenAnswer(privacy.askForScreen()),
}

const forZoom = { "orvo_chat_injection.node": chatInjection, "orvo_zoom_meeting_identity.node": zoomMeetingIdentity }
const MODULES: Readonly<Record<Platform, Readonly<Record<string, object>>>> = {
  darwin: { ...forZoom, "orvo_permissions.node": permissions },
  win32: forZoom,
  linux: {},
}

/** Each simulated module is an empty file where the app looks for the real one, and an entry in Node's module cache. */
export const installNativeModules = (): void => {
  const require = createRequire(import.meta.url)
  const folder = join(setting.folders.resources, "native")
  mkdirSync(folder, { recursive: true })
  for (const [name, exports] of Object.entries(MODULES[setting.platform])) {
    writeFileSync(join(folder, name), "")
    const path = require.resolve(join(folder, name))
    require.cache[path] = Object.assign(new Module(path), { exports, filename: path, loaded: true })
  }
}
