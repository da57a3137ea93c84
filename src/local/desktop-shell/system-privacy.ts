import { readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { appPackage } from "./app-package.ts"
import { desktopChanged, desktopEvents, showDialog } from "./desktop.ts"
import { makePrivacy, type PrivacyRecord } from "./privacy.ts"
import { setting } from "./setting.ts"
import { openSystemSettings } from "./system-settings.ts"

const recordFile = join(setting.folders.home, `permissions-${setting.platform}.json`)

const readRecord = (): PrivacyRecord => {
  try {
    return JSON.parse(readFileSync(recordFile, "utf8")) as PrivacyRecord
  } catch {
    return { user: "", answers: {} } // A new computer.
  }
}

/** This desktop's permissions. */
export const privacy = makePrivacy({
  platform: setting.platform,
  appName: appPackage.productName ?? appPackage.name,
  bundle: setting.macBundle,
  users: setting.users,
  record: { ...readRecord(), ...(setting.user && { user: setting.user }) },
  prompt: showDialog,
  openSettings: openSystemSettings,
  restartApp: () => desktopEvents.emit("restart-app"),
  onChange: (record) => {
    writeFileSync(recordFile, JSON.stringify(record))
    desktopEvents.emit("permissions-changed")
    desktopChanged()
  },
})

const subjectOf = (authorization: string | null): string | undefined => {
  const [, claims] = /^Bearer [\w-]+\.([\w-]+)\./.exec(authorization ?? "") ?? []
  try {
    return claims && (JSON.parse(Buffer.from(claims, "base64url").toString()) as { readonly sub?: string }).sub
  } catch {
    return undefined // Not a JWT.
  }
}

/**
 * Permissions belong to a computer, and this desktop is the computer of whoever signs in on it. It learns who that is from
 * the token of an outgoing request, so it has switched before the app gets its first answer as that user.
 */
export const followSignedInUser = ({ headers }: Request): void => {
  const user = subjectOf(headers.get("authorization"))
  if (user && privacy.switchUser(user)) desktopEvents.emit("user-switched")
}
