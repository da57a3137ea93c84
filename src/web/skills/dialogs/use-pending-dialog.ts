import { useEffect, useRef, useState } from "react"

/** A dialog can't be closed while its action runs, and an answer that arrives after it has closed is ignored. */
export const usePendingDialog = (open: boolean, setOpen: (open: boolean) => void, { inFlight = false } = {}) => {
  const [isStarted, setStarted] = useState(false)
  if (isStarted && !open) setStarted(false)

  const closings = useRef({ count: 0 })
  useEffect(() => {
    const counter = closings.current
    return open ? () => void counter.count++ : undefined
  }, [open])

  const pending = isStarted || inFlight
  return {
    pending,
    onOpenChange: (next: boolean): void => {
      if (next || !pending) setOpen(next)
    },
    /** Returns the callback that the action calls with its result. */
    start: <Result>(callback: (result: Result) => void) => {
      const closingsAtStart = closings.current.count
      setStarted(true)
      return (result: Result): void => {
        if (closings.current.count !== closingsAtStart) return
        setStarted(false)
        callback(result)
      }
    },
  }
}
export type PendingDialog = ReturnType<typeof usePendingDialog>
