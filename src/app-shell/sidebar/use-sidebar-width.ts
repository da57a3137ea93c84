import { useEffect, useEffectEvent, useRef, useState } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useFrameRequest } from "#web/base/layout/use-frame-request.ts"
import {
  clampSidebarWidth,
  readStoredSidebarWidth,
  SIDEBAR_DEFAULT_WIDTH,
  sidebarMaxWidth,
  snapSidebarWidth,
  storeSidebarWidth,
} from "./sidebar-width-rules.ts"

/**
 * Two widths: the committed one is what the user chose, and is stored; the displayed one follows drags and the window.
 */
export const useSidebarWidth = () => {
  const [storedWidth] = useState(readStoredSidebarWidth)
  const committed = useRef(storedWidth)
  const [width, setDisplayed] = useState(() => clampSidebarWidth(storedWidth))
  const [maxWidth, setMaxWidth] = useState(sidebarMaxWidth)
  const [isReclamping, setReclamping] = useState(false)
  const resizeFrame = useFrameRequest()
  const settleFrame = useFrameRequest()

  const committedWidth = (): number => clampSidebarWidth(committed.current)

  const restoreCommittedWidth = (): void => setDisplayed(committedWidth())

  const commitWidth = (chosen = width): void => {
    if (chosen === committed.current) return
    committed.current = chosen
    getAnalytics().trackEvent("app_shell.sidebar.resized", { width: chosen, persisted: storeSidebarWidth(chosen) })
  }

  const fitToWindow = useEffectEvent(() => {
    setMaxWidth(sidebarMaxWidth())
    if (committedWidth() === width) return
    restoreCommittedWidth()
    setReclamping(true)
    settleFrame.request(() => setReclamping(false))
  })

  useEffect(() => {
    const onResize = () => resizeFrame.request(() => fitToWindow())
    window.addEventListener("resize", onResize)
    return () => window.removeEventListener("resize", onResize)
  }, [resizeFrame])

  return {
    width,
    maxWidth,
    isReclamping,
    committedWidth,
    restoreCommittedWidth,
    commitWidth,
    /** Returns the width that was applied. */
    setWidth: (wanted: number): number => {
      const applied = snapSidebarWidth(wanted)
      setDisplayed(applied)
      return applied
    },
    resetWidth: (): void => {
      commitWidth(SIDEBAR_DEFAULT_WIDTH)
      restoreCommittedWidth()
    },
  }
}
