import { useAtomSet } from "@effect/atom-react"
import { use, useEffect } from "react"
import { SetCanvasOpenContext, threadSideSurfaceOccupiedAtom } from "#web/base/layout/frame-state.ts"

/** Tells the frame whether something is open beside the page. `occupied` means a panel other than the rail. */
export const useOccupiedReport = (occupied: boolean, isRailOpen: boolean): void => {
  const setCanvasOpen = use(SetCanvasOpenContext)
  useEffect(() => {
    setCanvasOpen?.(occupied)
    return () => setCanvasOpen?.(false)
  }, [occupied, setCanvasOpen])

  const setCovered = useAtomSet(threadSideSurfaceOccupiedAtom)
  const isCovered = occupied || isRailOpen
  useEffect(() => {
    setCovered(isCovered)
    return () => setCovered(false)
  }, [isCovered, setCovered])
}
