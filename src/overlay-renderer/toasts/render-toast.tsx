import type { ReactElement } from "react"
import type { OverlayShowPayload, ToastAction } from "#contract/overlay/overlay.ts"
import type { Bridge } from "../bridge.ts"
import { CallCard } from "./call-card.tsx"
import { NoticeCard } from "./notice-card.tsx"
import { ResponseToast } from "./response-toast.tsx"

/** Keyed by variant: a toast of the same variant is updated in place, while one of another variant replaces it. */
export const renderToast = (toast: OverlayShowPayload, bridge: Pick<Bridge, "dispatch">): ReactElement | null => {
  const { callCard, variant } = toast
  const sends = (action: ToastAction) => () => bridge.dispatch({ action, variant })

  switch (variant) {
    case "call_card":
      return (
        callCard && (
          <CallCard
            key={variant}
            card={callCard}
            onAction={(actionId) =>
              bridge.dispatch({ action: "primary", variant, actionId, calendarEventId: callCard.calendarEventId })
            }
            onDismiss={sends("dismiss")}
          />
        )
      )
    case "prompt_response":
      return (
        <ResponseToast
          key={variant}
          payload={toast}
          onPrimary={sends("primary")}
          onDismiss={sends("dismiss")}
          onCopy={sends("copy")}
        />
      )
    case "still_recording":
    case "stop_failed":
    case "info_only":
      return (
        <NoticeCard
          key={variant}
          payload={{ ...toast, variant }}
          onPrimary={sends("primary")}
          onDismiss={sends("dismiss")}
        />
      )
  }
}
