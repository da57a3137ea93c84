import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { Wordmark } from "#design-system/icons/wordmark.tsx"
import { SidebarRailTooltip } from "./sidebar-rail-tooltip.tsx"

/** The same button collapses and expands the sidebar, so that it keeps the focus. */
export const SidebarHeader = ({
  collapsed,
  onToggle,
}: {
  readonly collapsed: boolean
  readonly onToggle: () => void
}) => {
  const label = collapsed ? "Expand sidebar" : "Close sidebar"
  return (
    <div className={cn("flex h-16 shrink-0 items-center justify-between", collapsed ? "px-4" : "pr-3.5 pl-5.5")}>
      {!collapsed && <Wordmark label={PRODUCT_NAME} />}
      <SidebarRailTooltip label={label}>
        <Button
          variant="ghost"
          size="icon"
          aria-label={label}
          className="group/toggle text-muted-foreground"
          onClick={onToggle}
        >
          {collapsed ? (
            <>
              <OrvoLogo label={PRODUCT_NAME} className="group-hover/toggle:hidden" />
              <Icon icon="ph:caret-line-right" className="hidden group-hover/toggle:block" />
            </>
          ) : (
            <Icon icon="ph:caret-line-left" />
          )}
        </Button>
      </SidebarRailTooltip>
    </div>
  )
}
