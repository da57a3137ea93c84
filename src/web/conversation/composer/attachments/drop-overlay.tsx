import { useEffect, useRef } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"

export const DropOverlay = ({ isDragging }: { readonly isDragging: boolean }) => {
  const wasShown = useRef(false)
  useEffect(() => {
    if (!isDragging || wasShown.current) return
    wasShown.current = true
    getAnalytics().trackEvent("document.drop_overlay_shown")
  }, [isDragging])

  return (
    <div
      aria-hidden={!isDragging}
      className={cn(
        "pointer-events-none fixed inset-0 z-dropdown flex flex-col items-center justify-center gap-4 bg-background/80 backdrop-blur-sm transition-[opacity,visibility] duration-200",
        !isDragging && "invisible opacity-0",
      )}
    >
      <Icon icon="ph:file-plus" width={48} className="text-muted-foreground" />
      <p className="type-section">Drop files to add to your message</p>
    </div>
  )
}
