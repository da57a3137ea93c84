import { useNavigate } from "@tanstack/react-router"
import { useCallback } from "react"
import { logRejection } from "#web/base/log-rejection.ts"
import { replaceLocationIfMarketingScripts } from "../marketing/marketing-scripts.ts"

/** Navigates from a sign-in page into the app. Back doesn't return to that page. */
export const useEnterApp = (): ((path: string) => void) => {
  const navigate = useNavigate()
  return useCallback(
    (href) => {
      if (!replaceLocationIfMarketingScripts(href)) logRejection(navigate({ href, replace: true }))
    },
    [navigate],
  )
}
