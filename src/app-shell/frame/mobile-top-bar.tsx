import { useAtom, useAtomSet, useAtomValue } from "@effect/atom-react"
import { Link, useLocation } from "@tanstack/react-router"
import type { ReactNode } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button, type ButtonProps } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { mobileNavOpenAtom, showChatRequestAtom, threadSideSurfaceOccupiedAtom } from "#web/base/layout/frame-state.ts"

export type MobilePrimaryAction =
  | {
      readonly kind: "meeting"
      readonly callThreadId: string
      readonly isCanvasOpen: boolean
      readonly onPress: () => void
    }
  | { readonly kind: "add-orvo"; readonly onPress: () => void }

interface BarButtonProps extends ButtonProps {
  readonly label: string
  readonly icon: string
  readonly pressed?: boolean | undefined
}

const BarButton = ({ label, icon, pressed, ...props }: BarButtonProps) => (
  <Button variant={pressed ? "active" : "ghost"} size="icon" aria-label={label} aria-pressed={pressed} {...props}>
    <Icon icon={icon} width={18} />
  </Button>
)

const ShowChatButton = () => {
  const isCovered = useAtomValue(threadSideSurfaceOccupiedAtom)
  const setRequests = useAtomSet(showChatRequestAtom)
  return (
    <BarButton
      label="Show chat"
      icon="ph:chat-circle"
      pressed={!isCovered}
      onClick={() => setRequests((count) => count + 1)}
    />
  )
}

const PrimaryActionButton = ({ action, path }: { readonly action: MobilePrimaryAction; readonly path: string }) => {
  if (action.kind === "add-orvo") {
    return <BarButton label={`Add ${PRODUCT_NAME} to a call`} icon="ph:plus" onClick={action.onPress} />
  }
  const isOnCallThread = path.endsWith(`/threads/${action.callThreadId}`)
  return (
    <BarButton
      label={isOnCallThread ? `${action.isCanvasOpen ? "Close" : "Open"} meeting canvas` : "Go to call view"}
      icon="ph:calendar-blank"
      pressed={isOnCallThread ? action.isCanvasOpen : undefined}
      onClick={action.onPress}
    />
  )
}

interface Props {
  readonly primaryAction?: MobilePrimaryAction | undefined
  readonly rightSlot?: ReactNode
}

export const MobileTopBar = ({ primaryAction, rightSlot }: Props) => {
  const [isNavOpen, setNavOpen] = useAtom(mobileNavOpenAtom)
  const path = useLocation({ select: ({ pathname }) => pathname })
  return (
    <header
      aria-label="Mobile top app bar"
      inert={isNavOpen} // The drawer and its scrim cover it.
      className="sticky top-0 z-20 flex h-[calc(3rem+env(safe-area-inset-top))] shrink-0 items-center gap-1 border-b border-border-subtle bg-background/80 px-2 pt-[env(safe-area-inset-top)] backdrop-blur md:hidden"
    >
      <BarButton
        label={isNavOpen ? "Close navigation" : "Open navigation"}
        icon="ph:list"
        aria-expanded={isNavOpen}
        onClick={() => setNavOpen(!isNavOpen)}
      />
      <Button asChild variant="ghost" size="icon" className="mr-auto">
        <Link to="/home" aria-label={`${PRODUCT_NAME} — Home`}>
          <OrvoLogo />
        </Link>
      </Button>
      {rightSlot}
      {path.includes("/threads/") && <ShowChatButton />}
      {primaryAction && <PrimaryActionButton action={primaryAction} path={path} />}
    </header>
  )
}
