import { useEffect, useEffectEvent } from "react"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

/** Reads the agenda when a message announces another one, which may have been made in another window. */
export const useAnnouncedAgenda = (
  { agenda, isLoading, refresh }: AgendaState,
  messages: ReadonlyArray<DisplayMessage>,
): void => {
  const announcedId = messages.findLast(({ agendaRef }) => agendaRef)?.agendaRef?.id
  const readAnnounced = useEffectEvent(() => {
    if (!isLoading && agenda?.id !== announcedId) refresh()
  })
  useEffect(() => {
    if (announcedId !== undefined) readAnnounced()
  }, [announcedId])
}
