import { useAtomSet } from "@effect/atom-react"
import { useEffect } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { isConnectGoogleCalendarAction } from "#web/api/calendar/connect-calendar-action.ts"
import { useCalendarConnection } from "#web/connectors/calendar/use-calendar-connection.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import { addOrvoModalOpenAtom } from "#web/meetings/bots/add-orvo-modal-state.ts"

const OPEN_ADD_ORVO_ACTION = "open_add_orvo_modal"

/**
 * Carries out the button of an action card. What the screen can't do itself goes to `fallback`, the conversation's
 * handler. `addToCall` is for a page without the dialog that asks for the call.
 */
export const useActionCardCta = (
  fallback: (ctaAction: string) => void,
  addToCall?: () => void,
): ((ctaAction: string) => void) => {
  const { showToast } = useGlobalToast()
  const setAddOrvoModalOpen = useAtomSet(addOrvoModalOpenAtom)
  const openAddOrvo = addToCall ?? (() => setAddOrvoModalOpen(true))
  const { connect, error, isInitialLoading, refreshStatus, statusUnavailable } = useCalendarConnection()

  useEffect(() => {
    if (error) showToast({ variant: "error", title: "Couldn't connect your calendar", description: error })
  }, [error, showToast])

  /** Runs in the click itself, which may open a popup. */
  const connectCalendar = (): void => {
    if (isInitialLoading) {
      showToast({ title: "Still checking your calendar connection", description: "Try again in a moment." })
    } else if (statusUnavailable) {
      refreshStatus()
      showToast({ variant: "error", title: "Couldn't check your calendar connection", description: "Try again." })
    } else {
      connect()
    }
  }

  const { onActionCardCta } = useStableHandlers({
    onActionCardCta: (ctaAction: string): void => {
      if (ctaAction === OPEN_ADD_ORVO_ACTION) openAddOrvo()
      else if (isConnectGoogleCalendarAction(ctaAction)) connectCalendar()
      else fallback(ctaAction)
    },
  })
  return onActionCardCta
}
