import { useEffect, useState } from "react"

type Content = Readonly<Record<string, unknown>>

const hasSameValues = (one: Content, other: Content): boolean =>
  Object.keys({ ...one, ...other }).every((key) => Object.is(one[key], other[key]))

/** What a panel renders: its content while it is open, the last content while it slides out, and then null. */
export const useExitContent = <Shown extends Content>(open: boolean, content: Shown, exitMs: number): Shown | null => {
  const [last, setLast] = useState<Shown | null>(null)
  if (open && !(last && hasSameValues(last, content))) setLast(content)
  // A timer, because with reduced motion there is no transition and no event for its end.
  useEffect(() => {
    if (open) return
    const timer = setTimeout(() => setLast(null), exitMs)
    return () => clearTimeout(timer)
  }, [open, exitMs])
  return last
}
