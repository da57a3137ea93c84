import { useEffect, useState } from "react"
import type { CaptureStartRequest } from "#web/desktop/recording/manual-start.ts"

export const CAPTURE_START_PENDING_MS = 60_000

/** The user has started a capture from this thread, and the backend hasn't bound it to the thread yet. */
export const usePendingStartRequest = (
  threadId: string | null,
  startRequest: CaptureStartRequest | null,
  bound: boolean,
  clearStartRequest: (request: CaptureStartRequest) => void,
): boolean => {
  const request = startRequest?.threadId === threadId ? startRequest : null
  const expiresAt = request && !bound ? request.requestedAt + CAPTURE_START_PENDING_MS : null

  const [timeReached, setTimeReached] = useState(Date.now)
  useEffect(() => {
    if (expiresAt === null) return
    const timer = setTimeout(() => setTimeReached(expiresAt), Math.max(0, expiresAt - Date.now()))
    return () => clearTimeout(timer)
  }, [expiresAt])

  useEffect(() => {
    if (request && bound) clearStartRequest(request)
  }, [bound, clearStartRequest, request])

  return expiresAt !== null && timeReached < expiresAt
}
