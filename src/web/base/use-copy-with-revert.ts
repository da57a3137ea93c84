import { useEffect, useEffectEvent, useState } from "react"

export const COPY_REVERT_MS = 2000

interface CopyOptions {
  readonly copyFn: (text: string, onSuccess: () => void) => void
  readonly revertDelayMs?: number
  readonly onCopied?: () => void
}

/** For a button that reads "Copied" for a moment after the last copy that succeeded. A costly text is given as a function. */
export const useCopyWithRevert = (
  text: string | (() => string),
  { copyFn, onCopied, revertDelayMs = COPY_REVERT_MS }: CopyOptions,
) => {
  // A count rather than a flag, so that another copy restarts the timer.
  const [copies, setCopies] = useState(0)
  const startShowing = useEffectEvent(() => {
    onCopied?.()
    return setTimeout(() => setCopies(0), revertDelayMs)
  })
  useEffect(() => {
    if (copies === 0) return
    const timer = startShowing()
    return () => clearTimeout(timer)
  }, [copies])
  const copy = () => copyFn(typeof text === "string" ? text : text(), () => setCopies((count) => count + 1))
  return { isCopied: copies > 0, copy }
}
