import { type ReactNode, useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { ConnectorHeader } from "../detail/connector-parts.tsx"
import type { ConnectionState } from "./calendar-choice.ts"

interface Props {
  readonly display: { readonly name: string; readonly icon: string }
  readonly connection: ConnectionState | "loading" | "unavailable"
  readonly description: string
  /** Null where the pane has no such button. */
  readonly connectLabel: string | null
  readonly isLoading: boolean
  readonly isConnecting: boolean
  readonly actionError: string | null
  readonly onConnect: () => void
  readonly onDisconnect: () => void
  readonly onRetry: () => void
  readonly children?: ReactNode
}

/** The settings pane of a calendar, whichever it is. */
export const CalendarPane = (props: Props) => {
  const { connection, connectLabel, display, isLoading } = props
  const isConnected = connection === "connected"

  // Each button gives way to another when it has done its work, which would send the focus to the top of the dialog.
  const pane = useRef<HTMLDivElement>(null)
  const keepingFocus = (action: () => void) => () => {
    pane.current?.focus({ preventScroll: true })
    action()
  }

  const badge = isConnected ? (
    <Badge variant="success">Connected</Badge>
  ) : (
    connection === "needs_reauth" && <Badge variant="warning">Reconnect needed</Badge>
  )
  const actions = (
    <>
      {connection === "unavailable" && (
        <Button variant="secondary" onClick={keepingFocus(props.onRetry)}>
          Retry
        </Button>
      )}
      {connectLabel && connection !== "loading" && connection !== "unavailable" && (
        <Button
          variant={isConnected ? "secondary" : "default"}
          disabled={isLoading || props.isConnecting}
          onClick={keepingFocus(props.onConnect)}
        >
          {connectLabel}
        </Button>
      )}
      {(isConnected || connection === "needs_reauth") && (
        <Button variant="secondary" disabled={isLoading} onClick={keepingFocus(props.onDisconnect)}>
          Disconnect
        </Button>
      )}
    </>
  )

  return (
    <div ref={pane} tabIndex={-1} aria-busy={connection === "loading"} className="flex flex-col gap-6 outline-hidden">
      <ConnectorHeader icon={display.icon} title={display.name} badge={badge} actions={actions}>
        <FieldNote className="text-pretty wrap-anywhere">{props.description}</FieldNote>
      </ConnectorHeader>
      {props.actionError && <FailureNotice>{props.actionError}</FailureNotice>}
      {props.children}
    </div>
  )
}
