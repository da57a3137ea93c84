import { replaceEqualDeep } from "@tanstack/react-router"
import { useCallback, useState } from "react"
import { NO_CALL, type ThreadCall } from "./thread-call.ts"

/** The call that `ThreadCallHost` has last told of. Equal values keep their identity, or each would render the host again. */
export const useHeldCall = (threadId: string) => {
  const [held, setHeld] = useState({ threadId, call: NO_CALL })
  return {
    call: held.threadId === threadId ? held.call : NO_CALL,
    holdCall: useCallback(
      (call: ThreadCall) => setHeld((before) => replaceEqualDeep(before, { threadId, call })),
      [threadId],
    ),
  }
}
