/*
 * Small stateless pieces for the connector cards: the badges for a connection's state, an icon
 * button and a loading placeholder.
 */
import type { ComponentProps } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import type { ConnectorCardModel } from "../cards/connector-card-model.ts"

export const ConnectorStatusBadges = ({ card }: { readonly card: ConnectorCardModel }) => {
  // A running check comes before the state, so a result that may be outdated is not shown as fact.
  if (card.isVerifying) {
    return (
      <Badge variant="secondary" className="text-muted-foreground">
        <Spinner className="size-3.5" />
        Checking…
      </Badge>
    )
  }
  if (card.state === "auth_failed") return <Badge variant="destructive">Reconnect</Badge>
  // The remaining states get no badge; the card's buttons speak for them.
  if (card.state !== "connected") return null
  // A check that could not finish adds a second badge beside "Connected" and does not replace it,
  // since the connection may well work.
  return (
    <>
      <Badge variant="success">Connected</Badge>
      {card.verifyWarning && (
        <Tooltip>
          <TooltipTrigger asChild>
            <Badge variant="secondary" className="text-muted-foreground">
              Couldn’t verify
            </Badge>
          </TooltipTrigger>
          <TooltipContent>
            We couldn't confirm this connection just now. It may still be working; we'll retry.
          </TooltipContent>
        </Tooltip>
      )}
    </>
  )
}

/**
 * The label is required because the button shows nothing but an icon, and it becomes the
 * accessible name.
 */
interface IconActionProps extends ComponentProps<typeof Button> {
  readonly icon: string
  readonly label: string
}

/**
 * The caller's props are spread last, so they override the defaults: the Connect button passes
 * "outline" in place of "ghost".
 */
export const IconAction = ({ icon, label, ...props }: IconActionProps) => (
  <Button variant="ghost" size="icon" aria-label={label} {...props}>
    <Icon icon={icon} />
  </Button>
)

/**
 * Uses the same padding and gap as the real card, which keeps the shift small when the cards
 * arrive.
 */
export const ConnectorCardSkeleton = () => (
  <Card className="flex gap-3 p-4">
    <Skeleton className="size-10 shrink-0" />
    <div className="flex flex-1 flex-col gap-2.5 py-0.5">
      <Skeleton className="h-4 w-28" />
      <Skeleton className="h-3.5 w-4/5" />
    </div>
  </Card>
)
