import { useAtomValue } from "@effect/atom-react"
import { type ReactNode, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { mobileNavOpenAtom, SetCanvasOpenContext, SidebarWidthContext } from "#web/base/layout/frame-state.ts"
import { useIsMobileLayout } from "#web/base/layout/use-is-mobile-layout.ts"
import { PageScroll } from "../root/hosts-on-demand.tsx"
import { WaitingScreen } from "../root/waiting-screen.tsx"
import { NavigationSidebar, type SidebarContentProps } from "../sidebar/navigation-sidebar.tsx"
import { DetailsPanel } from "./details-panel.tsx"
import { type MobilePrimaryAction, MobileTopBar } from "./mobile-top-bar.tsx"
import { type Layout, useLayoutMode, useOnboardingState } from "./use-layout-mode.ts"

interface FullNavProps extends SidebarContentProps {
  readonly detailsPanel?: ReactNode
  readonly mobilePrimaryAction?: MobilePrimaryAction | undefined
  readonly mobileRightSlot?: ReactNode
  readonly children: ReactNode
}

export const FullNavLayout = (props: FullNavProps & { readonly layout: Layout }) => {
  const { layout, detailsPanel, mobilePrimaryAction, mobileRightSlot, children, ...sidebarContent } = props
  const isMobile = useIsMobileLayout()
  const [sidebarWidth, setSidebarWidth] = useState(0)
  const main = useRef<HTMLElement>(null)
  const isUnderDrawer = useAtomValue(mobileNavOpenAtom) && isMobile
  return (
    <div className="flex h-dvh flex-col overflow-clip md:flex-row">
      {isMobile && <MobileTopBar primaryAction={mobilePrimaryAction} rightSlot={mobileRightSlot} />}
      <div className="flex min-h-0 min-w-0 flex-1">
        {/* Not translated at rest: any translation would make it the containing block of the fixed drawer inside. */}
        <div
          className={cn(
            "shrink-0 transition-[opacity,translate] duration-300",
            layout.isTransitioning && "opacity-0 md:-translate-x-5",
          )}
        >
          <NavigationSidebar {...sidebarContent} sidebar={layout.sidebar} onDisplayedWidthChange={setSidebarWidth} />
        </div>
        <main
          ref={main}
          inert={isUnderDrawer}
          className="relative flex min-w-0 flex-1 flex-col overflow-y-auto outline-hidden"
        >
          <PageScroll frame={main} />
          <SidebarWidthContext value={sidebarWidth}>
            <SetCanvasOpenContext value={layout.canvas.setCanvasOpen}>{children}</SetCanvasOpenContext>
          </SidebarWidthContext>
        </main>
        {detailsPanel && <DetailsPanel>{detailsPanel}</DetailsPanel>}
      </div>
    </div>
  )
}

/** During onboarding there is no account menu yet, so the frame itself has the button to sign out. */
const NoNavLayout = ({ actions, children }: Pick<FullNavProps, "actions" | "children">) => (
  <div className="flex h-dvh flex-col overflow-clip">
    <main className="entrance relative flex min-h-0 flex-1 flex-col overflow-y-auto [--entrance-curve:ease-out] [--entrance-delay:0.2s] [--entrance-offset:20px] [--entrance-time:0.5s]">
      {children}
      <Button
        variant="ghost"
        size="sm"
        className="absolute top-4.5 right-3 text-muted-foreground"
        onClick={actions.onLogout}
      >
        Log out
      </Button>
    </main>
  </div>
)

/** Mounted once the user has loaded, so that loading isn't reported as the end of onboarding. */
const KnownUserFrame = ({ isOnboarded, ...props }: FullNavProps & { readonly isOnboarded: boolean }) => {
  const layout = useLayoutMode(isOnboarded)
  return layout.mode === "full-nav" ? (
    <FullNavLayout {...props} layout={layout} />
  ) : (
    <NoNavLayout actions={props.actions}>{props.children}</NoNavLayout>
  )
}

export interface AppFrameProps extends FullNavProps {
  readonly onboardingCompletedAt: string | null | undefined
  readonly isUserLoading: boolean
}

/**
 * The frame around a signed-in screen. The navigation appears only at the end of onboarding. In the desktop app,
 * onboarding replaces the whole frame.
 */
export const AppFrame = ({ onboardingCompletedAt, isUserLoading, ...props }: AppFrameProps) => {
  const { isComplete, isLoading } = useOnboardingState(onboardingCompletedAt, isUserLoading)
  return isLoading ? (
    <WaitingScreen label="Loading application" />
  ) : (
    <KnownUserFrame {...props} isOnboarded={isComplete || isDesktopApp()} />
  )
}
