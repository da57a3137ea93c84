import { useEffect, useEffectEvent, useRef } from "react"
import type { CallPanelTab } from "#web/meetings/bots/call-panel-state.ts"
import { useCallPanel } from "#web/meetings/bots/use-call-panel.ts"
import { useRefreshActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"

const TABS: ReadonlyArray<CallPanelTab> = ["details", "whisper", "transcript"]

/** Opens the call panel on the session that the URL names, and takes the session out of the URL when the panel closes. */
export const useCallPanelSearchSync = (
  sessionId: string | undefined,
  threadId: string,
  tab: string | undefined,
  onStripSessionId: () => void,
): void => {
  const { isOpen, open } = useCallPanel()
  const refreshActiveMeeting = useRefreshActiveMeeting()
  const show = useEffectEvent((id: string) => {
    open(
      id,
      threadId,
      TABS.find((one) => one === tab),
    )
    refreshActiveMeeting()
  })
  useEffect(() => {
    if (sessionId !== undefined) show(sessionId)
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- a link to another tab or thread opens it again
  }, [sessionId, threadId, tab])

  // Otherwise a reload would open the panel again.
  const wasOpen = useRef(isOpen)
  const strip = useEffectEvent(onStripSessionId)
  useEffect(() => {
    if (wasOpen.current && !isOpen && sessionId !== undefined) strip()
    wasOpen.current = isOpen
  }, [isOpen, sessionId])
}
