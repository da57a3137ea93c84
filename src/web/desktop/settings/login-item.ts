import { Effect } from "effect"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { LaunchAtLoginPayload } from "#contract/shell/desktop-preferences.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { optimisticValue } from "#web/api/hooks/optimistic.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"

/**
 * Whether this computer starts Orvo at login. The account's setting can't tell: the user may have chosen it on another
 * computer, or have changed the login item in the system's own settings.
 */
export const loginItemQuery = cachedAtom(
  Effect.suspend(() => getDesktopBridge().invoke(IpcChannel.LaunchAtLoginGet, {}, LaunchAtLoginPayload)),
  { rereadOnFocus: true },
)

/** Rejects if the system refuses the change. */
export const setLoginItem = (enabled: boolean) =>
  Effect.runPromise(getDesktopBridge().invoke(IpcChannel.LaunchAtLoginSet, { enabled }, EmptyPayload))

export const showLoginItem = (enabled: boolean) => optimisticValue(loginItemQuery, { enabled })
