import { useNavigate } from "@tanstack/react-router"
import { useEffect } from "react"
import { logRejection } from "#web/base/log-rejection.ts"

declare global {
  interface Window {
    /** Put there by the analytics service's engagement plugin. */
    readonly engagement?: { readonly setRouter: (navigate: (path: string) => void) => void }
  }
}

/** Lets an engagement guide lead to another screen without loading the page anew. */
export const useEngagementNavigation = (isSignedIn: boolean): void => {
  const navigate = useNavigate()
  useEffect(() => {
    if (isSignedIn) window.engagement?.setRouter((href) => logRejection(navigate({ href })))
  }, [isSignedIn, navigate])
}
