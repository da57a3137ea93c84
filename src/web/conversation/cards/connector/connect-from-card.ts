import type { ToastRequest } from "#design-system/toasts/use-global-toast.ts"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"

/** A flow that leaves this tab comes back to the card's thread, in the desktop app too. */
export const returningHere = () => ({ returnPath: window.location.pathname + window.location.search })

export const connectFailureToast = (provider: string, description: string): ToastRequest => ({
  variant: "error",
  title: `Couldn't connect ${connectorDisplay(provider).label}`,
  description,
})
