import { replaceEqualDeep } from "@tanstack/react-router"
import { useCallback, useState } from "react"

/**
 * A thread's value that one of the screen's own children works out, so that the screen needn't wait for its code. Until
 * the child has told it, and again after a change of thread, it is `initial`. What is told again keeps its identity, or
 * each telling would render the child again.
 */
export const useToldValue = <Value>(threadId: string, initial: Value) => {
  const [held, setHeld] = useState({ threadId, value: initial })
  return [
    held.threadId === threadId ? held.value : initial,
    useCallback((value: Value) => setHeld((before) => replaceEqualDeep(before, { threadId, value })), [threadId]),
  ] as const
}
