import { Icon } from "#design-system/icons/icon.tsx"
import type { ApprovalRequestAction } from "#web/api/actions/action-records.ts"
import { connectorDisplay, connectorDisplayByLabel } from "#web/connectors/vocabulary/connector-display.ts"

/** Brings every connector's logo with it: load it on demand. */
export const RequestLogo = ({ connector, provider }: Pick<ApprovalRequestAction, "connector" | "provider">) => (
  <Icon icon={(provider === null ? connectorDisplayByLabel(connector) : connectorDisplay(provider)).icon} />
)
