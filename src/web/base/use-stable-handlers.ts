import { useLayoutEffect, useMemo, useRef } from "react"

type Handlers = Readonly<Record<string, ((...args: Array<never>) => unknown) | undefined>>

/**
 * The same event handlers, with an identity that lasts while the same ones are given; each calls the latest of its name.
 * A host's inline function then doesn't render every message again.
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
