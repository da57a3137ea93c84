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
    return { user: "", answers: {} } // No permissions have been stored yet.
  }
}

/** The permissions on the local desktop. */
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
 * Each user has their own permissions on this desktop, as if they had their own computer. The user is identified by the
 * token of an outgoing request, so the permissions are switched before the app gets its first response as that user.
 */
export const followSignedInUser = ({ headers }: Request): void => {
  const user = subjectOf(headers.get("authorization"))
  if (user && privacy.switchUser(user)) desktopEvents.emit("user-switched")
}
