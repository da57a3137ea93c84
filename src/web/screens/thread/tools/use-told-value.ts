import { replaceEqualDeep } from "@tanstack/react-router"
import { useCallback, useState } from "react"

/**
 * State of a thread that a child component computes and reports, so that the screen needn't wait for the child's code.
 * It is `initial` until the first report and after a change of thread. Unchanged parts of a reported value keep their
 * identity, so that a report renders only what it changes.
 */
export const useToldValue = <Value>(threadId: string, initial: Value) => {
  const [held, setHeld] = useState({ threadId, value: initial })
  return [
    held.threadId === threadId ? held.value : initial,
    useCallback((value: Value) => setHeld((before) => replaceEqualDeep(before, { threadId, value })), [threadId]),
  ] as const
}
