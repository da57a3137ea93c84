import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { Predicate } from "effect"
import { useEffect, useEffectEvent } from "react"
import { isSettingsPath } from "#web/api/account/settings-path.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { parseAppPath } from "./app-path.ts"
import { receiveDeepLinks } from "./deep-link-inbox.ts"

export const CALENDAR_CALLBACK_PATHS = ["/auth/google/callback", "/auth/microsoft/callback"]
export const DATA_SOURCE_CALLBACK_PATTERN = /^\/auth\/data-sources\/([^/]+)\/callback$/

const deepLinkNavigation = (path: string, currentPathname: string) => {
  const route = parseAppPath(path)
  const { to, search } = route
  // The page that sent the user off to consent is not one to go back to.
  if (search && CALENDAR_CALLBACK_PATHS.includes(to)) return { to, search, replace: true }
  const provider = DATA_SOURCE_CALLBACK_PATTERN.exec(to)?.[1]
  if (search && provider) return { to: "/auth/data-sources/$provider/callback", params: { provider }, search }
  return { ...route, replace: isSettingsPath(to) && isSettingsPath(currentPathname) }
}

/** In the settings, or in a dialog that would close with them. */
const isWritingInDialog = (): boolean =>
  document.activeElement?.matches("[role=dialog] :is(textarea, input:not([type=checkbox], [type=radio]))") === true

/** `leave` starts a navigation away from the settings, so that whoever owns their dialog can close it. */
export const useDeepLinkNavigation = (
  leave: (navigate: () => Promise<void>, pathname: string) => void = (navigate) => logRejection(navigate()),
): void => {
  const router: AnyRouter = useRouter()
  const receive = useEffectEvent((payload: unknown) => {
    const path = Predicate.hasProperty(payload, "path") ? acceptedReturnPath(payload.path) : undefined
    if (!path) return
    const navigation = deepLinkNavigation(path, router.state.location.pathname)
    const navigate = () => router.navigate(navigation)
    // A starting call leads to its thread unasked: the settings stay open above it while somebody is writing in them.
    if (isSettingsPath(navigation.to) || isWritingInDialog()) logRejection(navigate())
    else leave(navigate, navigation.to)
  })
  useEffect(() => receiveDeepLinks((payload) => receive(payload)), [])
}
