import { useCallback, useEffect, useEffectEvent, useRef } from "react"

interface Options {
  /** Identifies the page, such as by a thread's id. The rail isn't restored on another page. */
  readonly scope: string
  /** Something else is shown in place of the rail. */
  readonly occupied: boolean
  readonly railOpen: boolean
  readonly openRail: () => void
}

/** Reopens the rail once what replaced it has closed, unless `cancelRestore` was called in between. */
export const useRailAutoRestore = ({ scope, occupied, railOpen, openRail }: Options) => {
  const before = useRef<Pick<Options, "scope" | "occupied">>(null)
  const shouldRestore = useRef(false)
  const restore = useEffectEvent(openRail)

  useEffect(() => {
    const last = before.current
    before.current = { scope, occupied }
    if (last?.scope !== scope) {
      shouldRestore.current = railOpen && !occupied
      return
    }
    if (occupied) return
    if (!last.occupied || railOpen) shouldRestore.current = railOpen
    if (last.occupied && shouldRestore.current) restore()
  }, [scope, occupied, railOpen])

  const cancelRestore = useCallback(() => {
    shouldRestore.current = false
  }, [])
  return { cancelRestore }
}
