import { useBlocker, useRouter } from "@tanstack/react-router"
import { useEffect } from "react"
import { CODE_NOT_LOADED, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { canFetchCode } from "#web/base/code-on-demand.tsx"

/**
 * Cancels a navigation while offline if the code of the next screen isn't loaded, so that the current one stays usable.
 */
export const useOfflineNavigationGuard = (): void => {
  const { routesById } = useRouter()
  const { showToast } = useGlobalToast()
  useBlocker({
    enableBeforeUnload: false,
    shouldBlockFn: ({ next }) => {
      if (canFetchCode()) return false
      // The router removes `preload` once a screen's code has loaded.
      const isMissing = routesById[next.routeId]?.options.component?.preload !== undefined
      if (isMissing) showToast(CODE_NOT_LOADED)
      return isMissing
    },
  })
}

/** Safari has no idle callback. */
const IDLE_FALLBACK_MS = 1000

/** The first click is usually on a thread, so its screen's code is loaded ahead. */
export const usePreloadThreadRoute = (): void => {
  const { routesById } = useRouter()
  useEffect(() => {
    const preload = () => {
      if (canFetchCode()) void routesById["/threads/$threadId"].options.component?.preload?.()
    }
    if (typeof requestIdleCallback === "function") {
      const handle = requestIdleCallback(preload)
      return () => cancelIdleCallback(handle)
    }
    const timer = setTimeout(preload, IDLE_FALLBACK_MS)
    return () => clearTimeout(timer)
  }, [routesById])
}
