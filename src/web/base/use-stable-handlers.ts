import { useLayoutEffect, useMemo, useRef } from "react"

type Handlers = Readonly<Record<string, ((...args: Array<never>) => unknown) | undefined>>

/**
 * Wraps event handlers in functions that keep their identity while the set of names stays the same; each calls the
 * latest handler of its name. An inline function in a parent then doesn't re-render every message.
 */
export const useStableHandlers = <Given extends Handlers>(handlers: Given): Given => {
  const latest = useRef(handlers)
  useLayoutEffect(() => {
    latest.current = handlers
  })
  const names = Object.keys(handlers)
    .filter((name) => handlers[name])
    .join(" ")
  return useMemo(() => {
    const stable: Record<string, Handlers[string]> = {}
    for (const name of names.split(" ")) stable[name] = (...args) => latest.current[name]?.(...args)
    return stable as Given
  }, [names])
}
