import { useNavigate } from "@tanstack/react-router"
import { useEffect } from "react"
import { setEngagementNavigation } from "#web/base/analytics/engagement-guides.ts"
import { logRejection } from "#web/base/log-rejection.ts"

/** Lets an engagement guide lead to another screen without loading the page anew. */
export const useEngagementNavigation = (isSignedIn: boolean): void => {
  const navigate = useNavigate()
  useEffect(() => {
    if (isSignedIn) setEngagementNavigation((href) => logRejection(navigate({ href })))
  }, [isSignedIn, navigate])
}
