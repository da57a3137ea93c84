/*
 * Lists the connectors an automation may use, with a switch for each row and a Required checkbox
 * while that switch is on. The catalog and the connections are read first, and a spinner or a
 * retry stands in for the list until both are there. The choice lives with the caller: a row only
 * reports a click through onSwitch or onRequire, and shows the result when the new choice comes
 * back as a prop.
 */
import { Button } from "#design-system/controls/button.tsx"
import { Checkbox } from "#design-system/controls/checkbox.tsx"
import { Switch } from "#design-system/controls/switch.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { useDataSourceCatalog } from "#web/connectors/data-sources/use-data-source-catalog.ts"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { useDataSourcePolicies } from "#web/connectors/data-sources/use-data-source-policies.ts"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { CONNECTORS_SECTION } from "#web/settings/section-ids.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"
import { type ConnectorState, connectorUseNote, isConnectorUsable } from "../labels/connector-use-note.ts"
import { InlineFailure } from "../load-states.tsx"
import type { ConnectorChoice } from "./form-state.ts"

interface Controls {
  readonly choice: ConnectorChoice
  readonly disabled: boolean
  readonly onSwitch: (id: string, isOn: boolean) => void
  readonly onRequire: (id: string, isRequired: boolean) => void
}

/**
 * The state is the connection as the page last read it, while isRefused comes from the backend's
 * answer to a save. The two can disagree.
 */
interface RowProps extends Controls {
  readonly connector: { readonly provider: string; readonly name: string; readonly icon: string }
  readonly state: ConnectorState
  readonly isRefused: boolean
}

const ConnectorToggleRow = ({ connector, state, isRefused, choice, disabled, onSwitch, onRequire }: RowProps) => {
  const { icon, name, provider } = connector
  const { effectiveByTool, error } = useDataSourcePolicies(provider, isConnectorUsable(state))
  // A refusal outranks the state, which may still say connected. The need to sign in again is
  // cleared too, so the note is worked out for a plain disconnection.
  const connected = state.connected && !isRefused
  // If the policies couldn't be read, an empty map takes their place and the note rests on the
  // connection alone.
  const note = connectorUseNote(
    { connected, needsReauth: state.needsReauth && !isRefused },
    error ? new Map() : effectiveByTool,
  )
  // Membership in the choice decides, not the connection, so a disconnected connector can show as
  // on and be switched off.
  const isOn = choice.connectors.includes(provider)
  return (
    <li className="flex min-h-12 items-center gap-3 py-1">
      <span className="grid size-8 shrink-0 place-items-center rounded bg-icon-plate">
        <Icon icon={icon} width={18} className="max-h-5" />
      </span>
      <div className="min-w-0 flex-1">
        <p className="truncate type-button leading-5">{name}</p>
        {note && (
          <FieldNote isError={isRefused} className={cn("type-micro", !connected && "text-destructive")}>
            {note}
          </FieldNote>
        )}
      </div>
      {isOn && (
        <Checkbox
          label="Required"
          aria-label={`Required for ${name}`}
          className="mr-1 gap-2"
          checked={choice.requiredConnectors.includes(provider)}
          disabled={disabled}
          onCheckedChange={(isRequired) => onRequire(provider, isRequired)}
        />
      )}
      <Switch
        aria-label={name}
        checked={isOn}
        disabled={disabled}
        onCheckedChange={(next) => onSwitch(provider, next)}
      />
    </li>
  )
}

interface Props extends Controls {
  /** Listed also when they aren't connected, so that they can be switched off. */
  readonly held: ReadonlyArray<string>
  /** Those that the backend found disconnected. */
  readonly refused: ReadonlyArray<string>
}

export const EnabledConnectorsField = ({ held, refused, ...controls }: Props) => {
  const catalog = useDataSourceCatalog()
  const { isInitialLoading, refresh, statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  const { openSettings } = useSettingsModalActions()

  if (catalog.isInitialLoading || isInitialLoading) return <Spinner size="sm" label="Loading connectors" />
  if (catalog.failed || statusUnconfirmed) {
    // Repeats both reads, whichever of them failed.
    const retry = () => {
      catalog.refresh()
      refresh()
    }
    return <InlineFailure message="Couldn't load connectors" onRetry={retry} />
  }

  // A held connector that the catalog doesn't have still needs a row to be switched off, so its
  // name and icon come from connectorDisplay.
  const unlisted = held
    .filter((id) => !catalog.connectors.some(({ provider }) => provider === id))
    .map((provider) => ({ provider, name: connectorDisplay(provider).label, icon: connectorDisplay(provider).icon }))
  // Keeps the catalog's order and puts the unlisted ones last. If HubSpot is connected, Linear
  // held but disconnected, and Slack neither, the rows are HubSpot and Linear.
  const rows = [...catalog.connectors, ...unlisted].filter(
    ({ provider }) => statusByProvider(provider).connected || held.includes(provider),
  )
  // Reached only when no connector of the catalog is connected and none is held. A single held one
  // is enough to keep the list, even if it is disconnected.
  if (rows.length === 0) {
    return (
      <FieldNote className="flex items-center gap-2">
        No connectors connected.
        <Button
          type="button"
          variant="link"
          size="sm"
          className="px-0"
          disabled={controls.disabled}
          onClick={() => openSettings(CONNECTORS_SECTION)}
        >
          Connect
        </Button>
      </FieldNote>
    )
  }
  return (
    <div className="-mt-2 flex flex-col gap-2">
      <ul>
        {rows.map((connector) => (
          <ConnectorToggleRow
            key={connector.provider}
            connector={connector}
            state={statusByProvider(connector.provider)}
            isRefused={refused.includes(connector.provider)}
            {...controls}
          />
        ))}
      </ul>
      <FieldNote>A run stops if a required connector is disconnected.</FieldNote>
    </div>
  )
}
