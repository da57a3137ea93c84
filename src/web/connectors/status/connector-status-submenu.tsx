import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import {
  type ConnectorStatusSummary,
  type ConnectorStatusTargets,
  useConnectorStatusSummary,
} from "./use-connector-status-summary.ts"

export const needsReconnectionLabel = (count: number): string =>
  `${count} ${count === 1 ? "needs" : "need"} reconnection`

const summaryNote = (hasRows: boolean, unavailable: boolean): string | null => {
  if (unavailable) return hasRows ? "Some connectors couldn't load" : "Couldn't load connectors"
  return hasRows ? null : "No connectors yet"
}

const MenuNote = ({ label }: { readonly label: string }) => <DropdownMenuItem disabled>{label}</DropdownMenuItem>

const ConnectorStatusRows = ({ status }: { readonly status: ConnectorStatusSummary }) => {
  if (status.status === "loading") return <MenuNote label="Loading…" />
  const note = summaryNote(status.rows.length > 0, status.unavailable)
  return (
    <>
      {status.rows.map(({ icon, id, name, open, state }) => (
        <DropdownMenuItem key={id} onSelect={runAfterMenuCloses(open)}>
          <Icon icon={icon} className="max-h-4 text-foreground" />
          <span className="min-w-0 flex-1 truncate leading-4">{name}</span>
          {state === "auth_failed" && <span className="pl-2 type-compact text-muted-foreground">Reconnect</span>}
        </DropdownMenuItem>
      ))}
      {note && <MenuNote label={note} />}
    </>
  )
}

interface Props {
  readonly targets?: ConnectorStatusTargets | undefined
  readonly onManage: () => void
}

export const ConnectorStatusSubmenu = ({ targets, onManage }: Props) => {
  const summary = useConnectorStatusSummary(targets)
  const count = summary.status === "ready" ? summary.needsReconnectCount : 0
  const label = count > 0 ? needsReconnectionLabel(count) : undefined
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger aria-label={label && `Connectors, ${label}`}>
        <Icon icon="ph:plugs" />
        <span className="flex-1">Connectors</span>{" "}
        {label && <span className="type-compact text-muted-foreground">{label}</span>}
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent className="max-h-[min(16rem,var(--radix-dropdown-menu-content-available-height))] max-w-72">
        <ConnectorStatusRows status={summary} />
        <DropdownMenuSeparator />
        <DropdownMenuItem onSelect={runAfterMenuCloses(onManage)}>Manage connectors</DropdownMenuItem>
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
