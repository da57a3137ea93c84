import type { ReactNode } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { trackPanelToggled } from "#web/base/layout/frame-state.ts"
import { usePersistedBoolean } from "#web/base/layout/use-persisted-value.ts"

export const DETAILS_PANEL_WIDTH = 380

export const useDetailsPanel = () => {
  const { value, toggle } = usePersistedBoolean("app-shell:panel-expanded", {
    defaultValue: false,
    onToggle: trackPanelToggled,
  })
  return { isExpanded: value, toggle }
}

export const DetailsPanel = ({ children }: { readonly children: ReactNode }) => {
  const { isExpanded, toggle } = useDetailsPanel()
  return (
    <aside
      aria-label="Details panel"
      className={cn("relative shrink-0 transition-[width] duration-200", isExpanded && "border-l border-border-subtle")}
      style={{ width: isExpanded ? DETAILS_PANEL_WIDTH : 0 }}
    >
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label={isExpanded ? "Collapse details panel" : "Expand details panel"}
        className={cn("absolute top-4 z-20 text-muted-foreground", isExpanded ? "left-2" : "-left-7")}
        onClick={toggle}
      >
        <Icon icon={isExpanded ? "ph:caret-right" : "ph:caret-left"} />
      </Button>
      <div
        inert={!isExpanded}
        className={cn(
          "h-full overflow-x-hidden overflow-y-auto bg-panel transition-opacity duration-150",
          !isExpanded && "opacity-0",
        )}
      >
        {children}
      </div>
    </aside>
  )
}
