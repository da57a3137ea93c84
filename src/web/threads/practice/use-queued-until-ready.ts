import { useCallback, useLayoutEffect, useRef } from "react"

/** A stable callback whose calls wait until `ready`, then run in order with the latest `fn`. A new `key` discards them. */
export const useQueuedUntilReady = <Args extends ReadonlyArray<unknown>>(
  key: unknown,
  ready: boolean,
  fn: (...args: Args) => unknown,
): ((...args: Args) => void) => {
  const queue = useRef<Array<Args>>([])
  const latest = useRef({ key, ready, fn })
  useLayoutEffect(() => {
    if (latest.current.key !== key) queue.current = []
    latest.current = { key, ready, fn }
    if (ready) for (const args of queue.current.splice(0)) fn(...args)
  })
  return useCallback((...args) => {
    if (latest.current.ready) latest.current.fn(...args)
    else queue.current.push(args)
  }, [])
}
