import { Order } from "effect"
import { Button } from "#design-system/controls/button.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import { formatTimeAgo } from "#web/account/time-ago.ts"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { ConnectorIcon } from "#web/connectors/vocabulary/connector-icon.tsx"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import type { ConsultedConnector } from "./use-consulted-connectors.ts"

const TOOLTIP_DELAY_MS = 200

interface Props {
  readonly connectorSources: ReadonlyArray<ConsultedConnector>
}

/** The connectors that the assistant has used in a thread, the latest first. */
export const ConnectorsAccessedList = ({ connectorSources }: Props) => {
  const now = useClock().getTime()
  if (connectorSources.length === 0) {
    return <p className="px-2.5 py-1.5 type-helper text-muted-foreground">No connectors accessed</p>
  }

  const latestFirst = connectorSources.toSorted((one, other) => Order.String(other.lastAccessedAt, one.lastAccessedAt))
  return (
    <ul className="flex flex-wrap gap-2">
      {latestFirst.map(({ lastAccessedAt, provider }) => {
        const label = `${connectorLabel(provider)} · Last accessed ${formatTimeAgo(lastAccessedAt, now)}`
        return (
          <li key={provider} className="flex">
            <Tooltip delayDuration={TOOLTIP_DELAY_MS}>
              <TooltipTrigger asChild>
                <Button type="button" variant="outline" size="icon" aria-label={label} className="cursor-default">
                  <ConnectorIcon provider={provider} />
                </Button>
              </TooltipTrigger>
              <TooltipContent side="top">{label}</TooltipContent>
            </Tooltip>
          </li>
        )
      })}
    </ul>
  )
}
