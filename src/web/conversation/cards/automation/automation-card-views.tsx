/*
 * Draws the automation offer and the run retry card inside one shared frame, from props alone.
 * Neither view sends anything: a press goes to a callback, and the caller reports progress through
 * props such as localResolution and retried. Logos come in the same way, through displayOf, with a
 * fallback that knows only the labels. A missing callback turns its button off or hides it but
 * keeps it in the layout.
 */
import type { ReactNode } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type {
  EntityCardAction,
  EntityCardConnectorState,
  EntityCardResolution,
} from "#web/api/actions/action-records.ts"
import { formatOffsetDuration } from "#web/automations/labels/automation-labels.ts"
import type { ConnectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import { IconTile } from "#web/library/artifacts/icon-tile.tsx"
import { CardRegion, FieldList, TEXT_BUTTON } from "../card-parts.tsx"
import {
  type AutomationCardButton,
  automationCardButtons,
  automationCardStatusText,
  connectorStateText,
  leftOutConnectorsNote,
} from "./automation-card-rules.ts"
import { type RunRetryAction, runRetryStatusText } from "./run-retry-rules.ts"

// With the message's data alone these views are inert and have no logos, which makes them the placeholders of their
// cards: the height follows the text, and no skeleton could match it. So they import nothing heavy.

type DisplayOf = (provider: string) => ConnectorDisplay

const withoutLogo: DisplayOf = (provider) => ({ label: connectorLabel(provider), icon: "" })

interface FrameProps {
  readonly statusText: string
  /**
   * Undefined gives the robot icon, which is what a retry card without a connector passes.
   */
  readonly icon?: string | undefined
  readonly title: string
  readonly children: ReactNode
}

/**
 * The status paragraph stays mounted while its text changes, so that aria-live lets screen readers
 * announce the new status.
 */
const Frame = ({ statusText, icon = "ph:robot", title, children }: FrameProps) => (
  <div>
    <p aria-live="polite" className="mb-2 type-helper text-muted-foreground">
      {statusText}
    </p>
    <CardRegion label={title}>
      <div className="flex items-center gap-3">
        <IconTile>
          <Icon icon={icon} />
        </IconTile>
        <TruncatedText text={title} dir="auto" className="type-button leading-5" />
      </div>
      {children}
    </CardRegion>
  </div>
)

const ConnectorLine = ({
  state,
  display,
}: {
  readonly state: EntityCardConnectorState
  readonly display: ConnectorDisplay
}) => (
  <li className="flex gap-2">
    <Icon icon={display.icon} className="mt-0.5 size-4" />
    <span>
      {display.label}
      {state.required && " (required)"} · <span className="text-muted-foreground">{connectorStateText(state)}</span>
    </span>
  </li>
)

interface AutomationOfferViewProps {
  readonly action: EntityCardAction
  /**
   * The outcome of a press that the message's data doesn't show yet.
   */
  readonly localResolution?: EntityCardResolution | null | undefined
  readonly displayOf?: DisplayOf | undefined
  /** The buttons are disabled without it. */
  readonly onPress?: ((button: AutomationCardButton) => void) | undefined
  /**
   * Without it the Connect button is invisible but still takes up its space.
   */
  readonly onOpenConnectors?: (() => void) | undefined
}

export const AutomationOfferView = (props: AutomationOfferViewProps) => {
  const { action, displayOf = withoutLogo, localResolution = null, onOpenConnectors, onPress } = props
  // Either source is enough: a stored card that is no longer pending, or a press that went through
  // on this page. Resolved buttons stay visible but are disabled and lose their primary look.
  const isResolved = action.status !== "pending" || localResolution !== null
  // Undefined when the automation has no such adjustment, which leaves out the "Lead time" field.
  const leadTime = action.adjustments.find(({ name }) => name === "leadTime")
  // Keeps expired connections, which show as "Needs reconnecting", and drops connectors that are
  // neither connected nor expired. If none remain, the list gives way to the offer to connect.
  const connectors = action.connectors.filter(({ connected, needsReauth }) => connected || needsReauth)
  // Labels instead of ids, because they go straight into the sentence of the note.
  const expired = connectors.filter(({ needsReauth }) => needsReauth).map(({ id }) => displayOf(id).label)
  // Only an open offer warns about expired connectors, since the sentence speaks of turning it on.
  // The value may be false or null, and both render nothing.
  const note = action.mode === "offer" && !isResolved && leftOutConnectorsNote(expired)

  const connectorList =
    connectors.length > 0 ? (
      <ul className="flex flex-col gap-1">
        {connectors.map((state) => (
          <ConnectorLine key={state.id} state={state} display={displayOf(state.id)} />
        ))}
      </ul>
    ) : (
      <span>
        No connectors connected.{" "}
        <button
          type="button"
          className={cn(TEXT_BUTTON, "py-0 text-link hover:text-foreground", !onOpenConnectors && "invisible")}
          onClick={() => onOpenConnectors?.()}
        >
          Connect
        </button>
      </span>
    )

  // The fields keep their order for every card; only the lead time comes and goes. The note sits
  // right above the buttons whose effect it explains.
  return (
    <Frame statusText={automationCardStatusText(action, localResolution)} title={action.title}>
      <FieldList
        fields={[
          { label: "Runs", value: action.triggerInWords },
          { label: "Posts to", value: action.targetInWords },
          { label: "Instructions", value: <span className="line-clamp-4">{action.instructions}</span> },
          ...(leadTime ? [{ label: "Lead time", value: formatOffsetDuration(leadTime.value) }] : []),
          { label: "Connectors", value: connectorList },
        ]}
      />
      {note && <p className="type-helper text-muted-foreground">{note}</p>}
      <div className="flex justify-end gap-2">
        {automationCardButtons(action).map((button) => (
          <Button
            key={button.action}
            variant={button.isPrimary && !isResolved ? "default" : "secondary"}
            size="sm"
            disabled={isResolved || !onPress}
            onClick={() => onPress?.(button)}
          >
            {button.label}
          </Button>
        ))}
      </div>
    </Frame>
  )
}

interface RunRetryViewProps {
  readonly action: RunRetryAction
  readonly body: string
  /**
   * Set once a retry went through. It changes the status text and the button's look but doesn't
   * disable the button, which depends on onPress alone.
   */
  readonly retried?: boolean | undefined
  /**
   * Chooses between "Reconnect" and "Retry". By default it follows the kind of the action, but a
   * caller can pass false once the connection works again; the connector's icon in the frame stays
   * either way.
   */
  readonly reconnecting?: boolean | undefined
  readonly displayOf?: DisplayOf | undefined
  /** The button is disabled without it. */
  readonly onPress?: (() => void) | undefined
}

/**
 * An empty body renders no paragraph, and the button is primary only while the action is pending
 * and not yet retried.
 */
export const RunRetryView = (props: RunRetryViewProps) => {
  const {
    action,
    body,
    displayOf = withoutLogo,
    onPress,
    reconnecting = action.kind === "reconnect",
    retried = false,
  } = props
  return (
    <Frame
      statusText={runRetryStatusText(action, retried)}
      icon={action.kind === "reconnect" ? displayOf(action.connector).icon : undefined}
      title={action.title}
    >
      {body && (
        <p dir="auto" className="type-helper whitespace-pre-wrap">
          {body}
        </p>
      )}
      <Button
        variant={action.status === "pending" && !retried ? "default" : "secondary"}
        size="sm"
        className="self-end"
        disabled={!onPress}
        onClick={() => onPress?.()}
      >
        <Icon icon={reconnecting ? "ph:plugs" : "ph:arrow-clockwise"} />
        {reconnecting ? "Reconnect" : "Retry"}
      </Button>
    </Frame>
  )
}
