import { useNavigate } from "@tanstack/react-router"
import { useCallback } from "react"
import { logRejection } from "#web/base/log-rejection.ts"

/** A shortcut can be pressed for the call of another thread, which runs it once it is shown. */
export const useOpenCallThread = (): ((threadId: string) => void) => {
  const navigate = useNavigate()
  return useCallback(
    (threadId) => logRejection(navigate({ to: "/threads/$threadId", params: { threadId } })),
    [navigate],
  )
}
