import { Schema } from "effect"
import { useEffect } from "react"
import { useCurrentUserId } from "#web/account/current-user.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import { setLoginItem, showLoginItem } from "../settings/login-item.ts"
import { useDesktopSettings } from "../settings/use-desktop-settings.ts"

/** Outlasts a sign-out: what these users have since changed on this computer must not be changed back. */
const knownUsers = storedValue({
  key: "orvo.login-item-users",
  schema: Schema.fromJsonString(Schema.Array(Schema.String)),
})

/** Applies the account's "Launch at login" once to each computer. If the system refuses, the switch shows it. */
export const LoginItemRelay = () => {
  const userId = useCurrentUserId()
  const launchAtLogin = useDesktopSettings().settings?.launchAtLogin
  const { run } = useWrite(setLoginItem, { optimistic: showLoginItem })
  useEffect(() => {
    const known = knownUsers.read() ?? []
    if (userId === null || launchAtLogin === undefined || known.includes(userId)) return
    knownUsers.write([...known, userId])
    if (launchAtLogin) void run(true)
  }, [userId, launchAtLogin, run])
  return null
}
