import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { ListItem } from "#design-system/lists/list-item.tsx"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { RailButton } from "./rail-button.tsx"
import type { ListPage, SidebarActions } from "./sidebar-actions.ts"
import { SidebarRailTooltip } from "./sidebar-rail-tooltip.tsx"

interface Destination {
  readonly page: ListPage
  readonly label: string
  readonly icon: string
  readonly open: (() => void) | undefined
}

const destinationsOf = (actions: SidebarActions): ReadonlyArray<Destination> => {
  const goHome = () => {
    getAnalytics().trackEvent("app_shell.nav.home", { source: "sidebar" })
    actions.onHome()
  }
  return [
    { page: "home", label: "Home", icon: "ph:house", open: goHome },
    { page: "workspaces", label: "Workspaces", icon: "ph:folder", open: actions.onWorkspacesHeaderClick },
    { page: "threads", label: "Threads", icon: "ph:chats", open: actions.onThreadsListClick },
    { page: "artifacts", label: "Artifacts", icon: "ph:books", open: actions.onArtifactsListClick },
    { page: "automations", label: "Automations", icon: "ph:robot", open: actions.onAutomationsListClick },
    { page: "customize", label: "Customize", icon: "ph:toolbox", open: actions.onCustomizeClick },
  ]
}

interface Props {
  readonly actions: SidebarActions
  readonly activeListPage: ListPage | null
  readonly collapsed: boolean
  readonly beforeLeaving: () => void
}

export const PrimaryRows = ({ actions, activeListPage, collapsed, beforeLeaving }: Props) => (
  <div className={cn("flex flex-col", collapsed ? "gap-1 px-4" : "gap-0.5 px-3")}>
    {destinationsOf(actions).map(({ page, label, icon, open }) => {
      if (!open) return null
      const active = page === activeListPage
      const onClick = () => {
        beforeLeaving()
        open()
      }
      return collapsed ? (
        <SidebarRailTooltip key={page} label={label}>
          <RailButton aria-label={label} active={active} onClick={onClick}>
            <Icon icon={icon} />
          </RailButton>
        </SidebarRailTooltip>
      ) : (
        <ListItem
          key={page}
          variant={active ? "active" : "default"}
          aria-current={active ? "page" : undefined}
          className={FOCUS_RING_INSET}
          icon={<Icon icon={icon} />}
          onClick={onClick}
        >
          {label}
        </ListItem>
      )
    })}
  </div>
)
