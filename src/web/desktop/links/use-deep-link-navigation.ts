import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { Predicate } from "effect"
import { useEffect } from "react"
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

export const useDeepLinkNavigation = (): void => {
  const router: AnyRouter = useRouter()
  useEffect(
    () =>
      receiveDeepLinks((payload) => {
        const path = Predicate.hasProperty(payload, "path") ? acceptedReturnPath(payload.path) : undefined
        if (path) logRejection(router.navigate(deepLinkNavigation(path, router.state.location.pathname)))
      }),
    [router],
  )
}
