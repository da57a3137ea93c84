import { type ReactNode, useEffect, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { ApprovalBadge, ApprovalNote } from "../approval/approval-badge.tsx"
import { OrgApprovalCard } from "../approval/org-approval-card.tsx"
import { type DataSourceStatus, DISCONNECTED_DATA_SOURCE_STATUS } from "../data-sources/data-source-status.ts"
import { useConnectorDisplayName, useDataSourceCatalog } from "../data-sources/use-data-source-catalog.ts"
import { useDataSourceConnections } from "../data-sources/use-data-source-connections.ts"
import { PermissionsPanel } from "../permissions/permissions-panel.tsx"
import { connectorDisplay } from "../vocabulary/connector-display.ts"
import { ConnectorHeader, type ConnectorHeaderProps, StatusNote } from "./connector-parts.tsx"
import { approvalViewModel, connectButtonLabel, connectPrerequisites } from "./detail-rules.ts"
import { InstanceField } from "./instance-field.tsx"
import { OrganizationCredentialSection } from "./organization-credential-section.tsx"
import { useConnectionControls } from "./use-connection-controls.ts"

export interface ConnectorDetailProps {
  readonly provider: string
  /** The last authorization was refused, and the organisation could approve the connector. */
  readonly approvalDenied?: boolean
  readonly exposesToolDiscovery?: boolean
}

const Header = ({
  provider,
  ...props
}: Omit<ConnectorHeaderProps, "icon" | "title"> & { readonly provider: string }) => (
  <ConnectorHeader icon={connectorDisplay(provider).icon} title={useConnectorDisplayName(provider)} {...props} />
)

/** The action that failed may be a long scroll below. */
const ActionError = ({ children }: { readonly children: string }) => {
  const notice = useRef<HTMLDivElement>(null)
  useEffect(() => void notice.current?.scrollIntoView({ block: "nearest" }), [])
  return <FailureNotice ref={notice}>{children}</FailureNotice>
}

const KnownConnector = (
  props: ConnectorDetailProps & { readonly status: DataSourceStatus; readonly notice: ReactNode },
) => {
  const { provider, approvalDenied = false, exposesToolDiscovery = true, status } = props
  const { connected, needsReauth, organizationCredential } = status
  const label = useConnectorDisplayName(provider)
  const catalog = useDataSourceCatalog()
  const entry = catalog.connectors.find((each) => each.provider === provider)
  const [instanceText, setInstanceText] = useState("")
  const controls = useConnectionControls(provider, label, status)
  const { actionError, isConnecting, isDisconnecting, lacksEditing } = controls

  const isLinked = connected || needsReauth
  const approval = approvalViewModel(status, approvalDenied)
  const needs = connectPrerequisites({ entry, isCatalogLoading: catalog.isInitialLoading, status, instanceText })
  const connectDisabled = isConnecting || isDisconnecting || needs.isMissing
  const connectLabel = connectButtonLabel(needsReauth, isConnecting)
  const connect = () => void controls.connect(needs.instance)

  // The header's buttons are disabled and then replaced, which would send the focus to the top of the dialog.
  const pane = useRef<HTMLDivElement>(null)
  const keepingFocus = (action: () => unknown) => () => {
    pane.current?.focus({ preventScroll: true })
    action()
  }

  const actions = (
    <>
      {!connected && !approval.hideHeaderConnect && (
        <Button disabled={connectDisabled} onClick={keepingFocus(connect)}>
          {connectLabel}
        </Button>
      )}
      {isLinked && (
        <Button
          variant="secondary"
          disabled={isConnecting || isDisconnecting}
          onClick={keepingFocus(controls.disconnect)}
        >
          {isDisconnecting ? "Disconnecting…" : "Disconnect"}
        </Button>
      )}
    </>
  )

  return (
    <div ref={pane} tabIndex={-1} className="relative flex flex-col gap-6 wrap-break-word outline-hidden">
      <p aria-live="polite" className="sr-only">
        {controls.liveMessage}
      </p>
      <Header
        provider={provider}
        badge={
          connected ? (
            <Badge variant="success">Connected</Badge>
          ) : (
            approval.gatedActive && <ApprovalBadge {...approval} />
          )
        }
        actions={actions}
      >
        {approval.gatedActive && <ApprovalNote {...approval} />}
        {!isLinked && (
          <FieldNote>
            Connect {label} so Orvo can {status.readOnly ? "read from it" : "read from and act on it"}.
          </FieldNote>
        )}
      </Header>
      {props.notice}
      {!connected && needs.requiresInstance && (
        <InstanceField provider={provider} entry={entry} value={instanceText} onChange={setInstanceText} />
      )}
      {entry?.requiresOrganizationCredential && organizationCredential && (
        <OrganizationCredentialSection
          provider={provider}
          connectorLabel={label}
          credentialLabel={entry.organizationCredentialLabel ?? "Connector credentials"}
          credentialLocationHint={entry.organizationCredentialLocationHint}
          credentialSteps={entry.organizationCredentialSteps}
          organizationCredential={organizationCredential}
          onActionError={controls.setActionError}
          onLiveMessage={controls.setLiveMessage}
        />
      )}
      {approval.showGatedCard && (
        <OrgApprovalCard
          provider={provider}
          providerLabel={label}
          renderState={approval.renderState === "waiting" ? "waiting" : "none"}
          requestedAt={status.orgApproval?.requestedAt ?? null}
          adminSetup={status.adminSetup}
          onConnect={connect}
          connectDisabled={connectDisabled}
          connectLabel={connectLabel}
        />
      )}
      {needsReauth && (
        <StatusNote icon="ph:warning" tone="text-warning">
          This connection needs to be reconnected before its tools can be used.
        </StatusNote>
      )}
      {lacksEditing && (
        <StatusNote
          icon="ph:info"
          tone="text-info"
          action={
            <Button variant="outline" size="sm" disabled={connectDisabled} onClick={connect}>
              Enable editing
            </Button>
          }
        >
          Editing permission has not been granted. Enable editing to let Orvo change your Docs, Sheets, and Slides in
          place. Google asks for Docs, Sheets, and Slides permissions together; all three are needed.
        </StatusNote>
      )}
      {actionError && <ActionError>{actionError}</ActionError>}
      {exposesToolDiscovery && connected && (
        <PermissionsPanel provider={provider} lacksEditing={lacksEditing} attempt={controls.attempt} />
      )}
    </div>
  )
}

/** The settings pane of one data source. It says nothing about a connection until the backend has. */
export const ConnectorDetail = (props: ConnectorDetailProps) => {
  const { provider } = props
  const { isInitialLoading, refresh, statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  const label = useConnectorDisplayName(provider)
  const status = statusByProvider(provider)
  const notice = statusUnconfirmed && !isInitialLoading && (
    <FailureNotice onRetry={refresh}>{label} status could not be loaded.</FailureNotice>
  )
  if (status !== DISCONNECTED_DATA_SOURCE_STATUS) {
    return <KnownConnector key={provider} {...props} status={status} notice={notice} />
  }
  return (
    <div className="flex flex-col gap-6" aria-busy={isInitialLoading}>
      <Header provider={provider}>
        {isInitialLoading && <Skeleton className="h-5 w-64 max-w-full" />}
        {!statusUnconfirmed && <FieldNote>Detail view for this connector is not available yet.</FieldNote>}
      </Header>
      {notice}
    </div>
  )
}
