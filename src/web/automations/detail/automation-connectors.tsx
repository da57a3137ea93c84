import { Icon } from "#design-system/icons/icon.tsx"
import { useConnectorDisplayName } from "#web/connectors/data-sources/use-data-source-catalog.ts"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { useDataSourcePolicies } from "#web/connectors/data-sources/use-data-source-policies.ts"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { type ConnectorState, connectorUseNote, isConnectorUsable } from "../labels/connector-use-note.ts"
import { RefreshFailedNotice } from "../load-states.tsx"

interface RowProps {
  readonly id: string
  /** Undefined while the connection statuses are loading or have failed. */
  readonly state: ConnectorState | undefined
}

const AutomationConnectorRow = ({ id, state }: RowProps) => {
  const name = useConnectorDisplayName(id)
  const { effectiveByTool, error, refresh } = useDataSourcePolicies(id, state !== undefined && isConnectorUsable(state))
  const note = state && !error && connectorUseNote(state, effectiveByTool)
  return (
    <li className="flex gap-2">
      <span className="flex h-5 items-center">
        <Icon icon={connectorDisplay(id).icon} className="max-h-4" />
      </span>
      <div className="min-w-0">
        {name}
        {note && <span className="type-micro text-muted-foreground"> · {note}</span>}
        {error !== null && <RefreshFailedNotice retryLabel={`Try again for ${name}`} onRetry={refresh} />}
      </div>
    </li>
  )
}

/** The connectors that an automation may use, each with what would get in the way of a run. */
export const AutomationConnectors = ({ ids }: { readonly ids: ReadonlyArray<string> }) => {
  const { isLoading, refresh, statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  return (
    <>
      <ul className="flex flex-col gap-2">
        {ids.map((id) => (
          <AutomationConnectorRow key={id} id={id} state={statusUnconfirmed ? undefined : statusByProvider(id)} />
        ))}
      </ul>
      {statusUnconfirmed && !isLoading && <RefreshFailedNotice onRetry={refresh} />}
    </>
  )
}
