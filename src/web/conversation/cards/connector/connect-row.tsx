/*
 * Draws one connector as a list row, with its icon and name, the reason for it, and a badge and
 * button chosen by state. It holds no state of its own: the parent supplies the state, handles the
 * press and receives the button element through a ref.
 */
import type { Ref } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { IconTile } from "#web/library/artifacts/icon-tile.tsx"
import { ListCardRow } from "./list-card.tsx"

export type ConnectRowState = "pending" | "connecting" | "needs_reauth" | "connected"

export interface ConnectRowDisplay {
  readonly provider: string
  readonly reason: string
  readonly state: ConnectRowState
}

/**
 * Has no entry for `connected`, since such a row draws no button. The check on `state` before the
 * lookup is also what lets the types accept it.
 */
const BUTTON_LABELS = { pending: "Connect", connecting: "Connecting…", needs_reauth: "Reconnect" }

export interface ConnectRowProps {
  readonly row: ConnectRowDisplay
  readonly onConnect: () => void
  /**
   * Receives null when the row becomes connected, because the button is then removed.
   */
  readonly buttonRef: Ref<HTMLButtonElement>
}

/**
 * The accessible name adds the connector, as in "Reconnect Gmail", so that rows with the same
 * visible label can be told apart. A `needs_reauth` row has both a badge and a button, while a
 * `pending` row has no badge.
 */
export const ConnectRow = ({ row: { provider, reason, state }, onConnect, buttonRef }: ConnectRowProps) => {
  const { icon, label } = connectorDisplay(provider)
  return (
    <ListCardRow
      leading={
        <IconTile>
          <Icon icon={icon} />
        </IconTile>
      }
      title={label}
      status={
        state === "connected" ? (
          <Badge variant="success">Connected</Badge>
        ) : (
          state === "needs_reauth" && <Badge variant="destructive">Reconnect</Badge>
        )
      }
      supporting={reason}
      trailing={
        state !== "connected" && (
          <Button
            ref={buttonRef}
            variant="secondary"
            size="sm"
            aria-label={`${BUTTON_LABELS[state]} ${label}`}
            disabled={state === "connecting"}
            onClick={() => onConnect()}
          >
            {BUTTON_LABELS[state]}
          </Button>
        )
      }
    />
  )
}
