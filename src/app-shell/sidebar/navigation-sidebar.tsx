import { useAtom, useAtomValue } from "@effect/atom-react"
import { memo, useCallback, useEffect, useLayoutEffect } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { ResizeHandle } from "#design-system/controls/resize-handle.tsx"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { mobileNavOpenAtom } from "#web/base/layout/frame-state.ts"
import { useIsMobileLayout } from "#web/base/layout/use-is-mobile-layout.ts"
import { AccountMenu, type SidebarProfile } from "./account-menu.tsx"
import { CollapsedThreadRail } from "./collapsed-thread-rail.tsx"
import { MobileDrawer } from "./mobile-drawer.tsx"
import { PrimaryRows } from "./primary-rows.tsx"
import type { ListPage, SidebarActions, SidebarSectionId } from "./sidebar-actions.ts"
import { SidebarHeader } from "./sidebar-header.tsx"
import { SidebarListSkeleton } from "./sidebar-list-status.tsx"
import type { SidebarLists } from "./sidebar-nav-model.ts"
import { sidebarSectionsExpandedAtom } from "./sidebar-section.tsx"
import { SIDEBAR_COLLAPSED_WIDTH, SIDEBAR_MIN_WIDTH } from "./sidebar-width-rules.ts"
import { ThreadLists } from "./thread-lists.tsx"
import { useSidebarResize } from "./use-sidebar-resize.ts"

export interface SidebarContentProps extends SidebarLists {
  readonly actions: SidebarActions
  readonly userProfile: SidebarProfile | null
  readonly activeListPage: ListPage | null
}

interface BodyProps extends SidebarContentProps {
  readonly collapsed: boolean
  readonly onToggle: () => void
  readonly closeDrawer: () => void
}

/** Memoised, so that it doesn't render while the sidebar's edge is dragged. */
const SidebarBody = memo(function SidebarBody(props: BodyProps) {
  const { actions, userProfile, activeListPage, collapsed, onToggle, closeDrawer, isLoading, ...lists } = props
  const { onThreadSelect } = actions
  const sectionsExpanded = useAtomValue(sidebarSectionsExpandedAtom)

  const openThread = useCallback(
    (threadId: string, section: SidebarSectionId) => {
      closeDrawer()
      getAnalytics().trackEvent("app_shell.nav.thread_selected", { threadId, section })
      getAnalytics().trackEvent("thread.opened", { threadId })
      onThreadSelect(threadId)
    },
    [closeDrawer, onThreadSelect],
  )

  const afterDrawer = (action: () => void) => () => {
    closeDrawer()
    action()
  }

  return (
    <>
      <SidebarHeader collapsed={collapsed} onToggle={onToggle} />
      {/* Only the lists scroll, unless the window is too low for them. */}
      <div className="flex min-h-0 flex-1 flex-col overflow-x-hidden overflow-y-auto overscroll-contain [scrollbar-width:none]">
        <div className={cn("shrink-0", !collapsed && "border-b border-border-subtle pb-2")}>
          <PrimaryRows
            actions={actions}
            activeListPage={activeListPage}
            collapsed={collapsed}
            beforeLeaving={closeDrawer}
          />
        </div>
        <div
          className={cn(
            "relative min-h-40 flex-1 overflow-x-hidden overflow-y-auto overscroll-contain pb-2",
            collapsed ? "[scrollbar-width:none]" : "[scrollbar-width:thin]",
          )}
        >
          {collapsed ? (
            <CollapsedThreadRail
              pinned={lists.pinned}
              recents={sectionsExpanded.recents ? lists.recents : []}
              onOpen={openThread}
            />
          ) : isLoading ? (
            <SidebarListSkeleton />
          ) : (
            <ThreadLists {...lists} actions={actions} onOpen={openThread} />
          )}
        </div>
      </div>
      <div className={cn("flex shrink-0 px-3 py-2", !collapsed && "border-t border-border-subtle")}>
        <AccountMenu
          profile={userProfile}
          collapsed={collapsed}
          onSettings={afterDrawer(actions.onSettings)}
          onHelp={afterDrawer(actions.onHelp)}
          onLogout={afterDrawer(actions.onLogout)}
        />
      </div>
    </>
  )
})

interface Props extends SidebarContentProps {
  readonly sidebar: { readonly isCollapsed: boolean; readonly toggle: () => void }
  readonly onDisplayedWidthChange: (width: number) => void
}

export const NavigationSidebar = ({ sidebar, onDisplayedWidthChange, ...content }: Props) => {
  const isMobile = useIsMobileLayout()
  const [isDrawerOpen, setDrawerOpen] = useAtom(mobileNavOpenAtom)
  const closeDrawer = useCallback(() => setDrawerOpen(false), [setDrawerOpen])
  const collapsed = sidebar.isCollapsed && !isMobile
  const resize = useSidebarResize(!collapsed && !isMobile)
  const width = isMobile ? 0 : collapsed ? SIDEBAR_COLLAPSED_WIDTH : resize.width

  useLayoutEffect(() => onDisplayedWidthChange(width), [onDisplayedWidthChange, width])
  useEffect(() => (isMobile ? closeDrawer : undefined), [isMobile, closeDrawer])

  const body = (
    <SidebarBody
      {...content}
      collapsed={collapsed}
      closeDrawer={closeDrawer}
      onToggle={isMobile ? closeDrawer : sidebar.toggle}
    />
  )

  if (isMobile) {
    return (
      <MobileDrawer open={isDrawerOpen} onClose={closeDrawer}>
        {body}
      </MobileDrawer>
    )
  }
  return (
    <nav
      aria-label="Navigation sidebar"
      className={cn(
        "relative h-full overflow-clip border-r border-border-subtle bg-panel",
        !resize.isDragging && !resize.isReclamping && "transition-[width] duration-400 ease-out",
      )}
      style={{ width }}
    >
      {/* Laid out at its final width, so that nothing wraps or slides while the edge moves over it. */}
      <div className="flex h-full flex-col" style={{ width: width - 1 }}>
        {body}
      </div>
      {!collapsed && (
        <ResizeHandle
          label="Resize sidebar"
          edge="right"
          value={width}
          min={SIDEBAR_MIN_WIDTH}
          max={resize.maxWidth}
          isDragging={resize.isDragging}
          {...resize.handleProps}
        />
      )}
    </nav>
  )
}
