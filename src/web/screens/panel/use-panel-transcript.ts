import { useEffect, useState } from "react"
import { usePanelCommand } from "./use-panel-command.ts"

/** Whether the transcript is open. A command to open it waits until the call's session is known. */
export const usePanelTranscript = (sessionId: string | null) => {
  const command = usePanelCommand()
  const [obeyed, setObeyed] = useState(command)
  const [isOpen, setOpen] = useState(false)

  const isDue = command !== obeyed
  if (isDue && sessionId !== null) {
    setObeyed(command)
    setOpen(true)
  }
  const isDeferred = isDue && sessionId === null
  useEffect(() => {
    if (isDeferred) console.info("panel.command deferred_unbound")
  }, [isDeferred])

  return { isTranscriptOpen: isOpen, setTranscriptOpen: setOpen }
}
