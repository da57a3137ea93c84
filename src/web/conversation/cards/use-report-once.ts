import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useEffect, useEffectEvent } from "react"

const reportedAtom = Atom.keepAlive(Atom.make(() => new Set<string>()))

/**
 * Calls `report` the first time that a card of this kind shows `id`; without an id, not yet. A card is mounted under
 * the streamed reply, again under the stored message and again at each visit, and counts as presented once.
 */
export const useReportOnce = (kind: string, id: string | null | undefined, report: () => void): void => {
  const reported = useAtomValue(reportedAtom)
  const onFirstSight = useEffectEvent(report)
  useEffect(() => {
    const key = `${kind}:${id}`
    if (!id || reported.has(key)) return
    reported.add(key)
    onFirstSight()
  }, [id, kind, reported])
}
