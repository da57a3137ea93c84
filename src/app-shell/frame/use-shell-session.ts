import { useAtomSet } from "@effect/atom-react"
import { useEffect } from "react"
import type { SignedInUser } from "#web/api/account/signed-in-user.ts"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { reconnectsAtom } from "#web/api/hooks/reconnects.ts"
import { useRereadOnFocus } from "#web/api/hooks/use-reread-on-focus.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { clientAppVersion, clientPlatform, desktopShellVersion } from "#web/base/client-identity.ts"
import { WORKSPACES_REACTIVITY_KEYS } from "#web/threads/workspaces/workspaces-list.ts"
import { useAppendThreadEvent } from "#web/threads/events/thread-event-log.ts"
import { useUserEventsStream } from "#web/threads/events/user-events-stream.ts"

const rereadWorkspaces = (): void => invalidateKeys(WORKSPACES_REACTIVITY_KEYS)

export const useLiveThreadEvents = (): void => {
  const append = useAppendThreadEvent()
  const setReconnects = useAtomSet(reconnectsAtom)
  // After a gap, the stream doesn't say whether a workspace has changed meanwhile.
  useRereadOnFocus(rereadWorkspaces)
  useUserEventsStream(({ workspaceListChanged, created, isFirstOpen }) => {
    append({
      type: "thread_list_changed",
      workspaceListChanged,
      ...(created && { created }),
      ...(isFirstOpen && { isFirstOpen }),
    })
    if (workspaceListChanged) rereadWorkspaces()
    // The stream reports its reopening as a change, too.
    if (!isFirstOpen) setReconnects((count) => count + 1)
  }, append)
}

export const useAnalyticsIdentity = (user: SignedInUser | null): void =>
  useEffect(() => {
    if (!user) return
    const shellVersion = desktopShellVersion()
    getAnalytics().identify(user.id, {
      email: user.email,
      organizationId: user.organizationId,
      orvoVersion: clientAppVersion(),
      clientPlatform: clientPlatform(),
      ...(shellVersion && { shellVersion }),
    })
  }, [user])
