/*
 * Assembles the data behind the directory screen. The data source connections feed
 * useConnectorCards, whose reads and outlook handles then serve both the refresh on each visit and
 * the manual retry. Failures to connect, whether they arrive through the callback or as a
 * calendar's error text, end in the same toast.
 */
import { useEffect, useEffectEvent } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { GOOGLE_CALENDAR_DISPLAY, OUTLOOK_CALENDAR_DISPLAY } from "../calendar/calendar-display.ts"
import type { OpenDetail } from "../cards/connector-card-model.ts"
import { useConnectorCards } from "../cards/use-connector-cards.ts"
import { useConnectorStatusRefresh } from "../cards/use-connector-status-refresh.ts"
import { useDataSourceConnections } from "../data-sources/use-data-source-connections.ts"

/**
 * The effect depends on the error alone, and the effect event calls the newest callback, so a
 * re-render with a new closure doesn't repeat the toast. The same text is reported again only
 * after the error has changed in between.
 */
const useOnError = (error: string | null, callback: (error: string) => void): void => {
  const report = useEffectEvent(callback)
  useEffect(() => {
    if (error) report(error)
  }, [error])
}

/** The directory's cards. Each visit reads the statuses again and has the connections verified. */
export const useConnectorsDirectory = ({ onOpenDetail }: { readonly onOpenDetail: OpenDetail }) => {
  const { showToast } = useGlobalToast()
  const onConnectFailure = (name: string, description: string) =>
    void showToast({ variant: "error", title: `Couldn't connect ${name}`, description })

  const dataSources = useDataSourceConnections({ verifyOnMount: true })
  const { actionErrors, cards, isInitialLoading, outlook, reads } = useConnectorCards({
    onOpenDetail,
    dataSources,
    onConnectFailure,
  })
  useOnError(actionErrors.google, (error) => onConnectFailure(GOOGLE_CALENDAR_DISPLAY.name, error))
  useOnError(actionErrors.outlook, (error) => onConnectFailure(OUTLOOK_CALENDAR_DISPLAY.name, error))
  useConnectorStatusRefresh("reads", reads, "always")
  useConnectorStatusRefresh("outlook", outlook, "always")

  return {
    cards,
    isInitialLoading,
    isIncomplete: reads.incomplete,
    retry: (): void => {
      reads.refresh()
      // Skipped while outlook offers no refresh.
      outlook.refresh?.()
    },
  }
}
