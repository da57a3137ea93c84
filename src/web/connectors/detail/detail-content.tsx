import type { ComponentType } from "react"
import type { ConnectorDetailProps } from "#web/settings/connectors-directory-with-detail.tsx"

export const CONNECTOR_DETAIL_CONTENT: ReadonlyMap<string, ComponentType<ConnectorDetailProps>> = new Map()

export const DefaultConnectorDetail = (_props: ConnectorDetailProps) => null
