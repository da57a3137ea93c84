import type { ComponentType } from "react"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import type { ConnectorDetailProps } from "#web/settings/connectors-directory-with-detail.tsx"

const paneOnDemand = componentOnDemand<ConnectorDetailProps>

/** The connectors with a pane of their own. Panes load on demand: they bring every connector's logo. */
export const CONNECTOR_DETAIL_CONTENT: ReadonlyMap<string, ComponentType<ConnectorDetailProps>> = new Map([
  [
    "google-calendar",
    paneOnDemand(async () => (await import("../calendar/google/google-calendar-pane.tsx")).GoogleCalendarPane),
  ],
  [
    "microsoft-calendar",
    paneOnDemand(async () => (await import("../calendar/outlook/outlook-calendar-pane.tsx")).OutlookCalendarPane),
  ],
  ["slack", paneOnDemand(async () => (await import("../chat/slack-connector-detail.tsx")).SlackConnectorDetail)],
])

export const DefaultConnectorDetail = paneOnDemand(async () => (await import("./connector-detail.tsx")).ConnectorDetail)
