import { useEffect, useState } from "react"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import type { CallGapPromptProps } from "#web/companion/prompts/call-gap-prompt.tsx"
import type { RepairStatus } from "#web/companion/prompts/in-thread-messages.ts"
import type { ThreadCall } from "./thread-call.ts"

export const SILENT_CALL_MS = 60_000

/** Guides the user when the bot has been in the call for a minute without hearing anything. Null while there is no need. */
export const useSilentCallGuidance = (
  threadId: string,
  { capture, sessionId }: Pick<ThreadCall, "capture" | "sessionId">,
): CallGapPromptProps | null => {
  const visit = `${threadId} ${sessionId}`
  const isSilent = capture?.mode === "participant" && capture.state === "onCallNotRecording"
  const [{ status, ...held }, setHeld] = useState({ visit, wasSilent: false, status: null as RepairStatus | null })

  if (held.visit !== visit) {
    setHeld({ visit, wasSilent: isSilent, status: null })
  } else if (held.wasSilent !== isSilent) {
    const hasWorked = !isSilent && status === "active" && capture?.state === "onCall"
    setHeld({ visit, wasSilent: isSilent, status: hasWorked ? "actioned" : null })
  }

  const setStatus = (next: RepairStatus) =>
    setHeld((latest) => (latest.visit === visit ? { ...latest, status: next } : latest))
  useEffect(() => {
    if (!isSilent) return
    const begin = () =>
      setHeld((latest) => (latest.visit === visit ? { ...latest, status: latest.status ?? "active" } : latest))
    const timer = setTimeout(begin, SILENT_CALL_MS)
    return () => clearTimeout(timer)
  }, [isSilent, visit])

  const handlers = useStableHandlers({
    onPrimaryAction: (): void => {
      capture?.onStop()
      setStatus("actioned")
    },
    onNotNow: (): void => setStatus("dismissed"),
  })
  return status === null ? null : { variant: "notRecording", status, ...handlers }
}
