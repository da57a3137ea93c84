import { useCallback, useEffect, useRef } from "react"

/**
 * Puts a task off until the form is gone. A draft that is removed any earlier can be seen to vanish while its dialog
 * fades out.
 */
export const useOnceGone = (): ((task: () => void) => void) => {
  const task = useRef<() => void>(undefined)
  useEffect(() => () => task.current?.(), [])
  return useCallback((next) => void (task.current = next), [])
}
