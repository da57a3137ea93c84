/*
 * Draws the Outlook entry of the connector settings by feeding the Microsoft connection into the
 * shared CalendarPane. The hook supplies the state, the errors and the actions, and toApprovalView
 * reduces the backend's approval record to the view that words the connect button and fills the
 * chip. Button label and chip both depend on the connection being one the user can start or renew,
 * so a connected calendar shows neither.
 */
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { formatRequestDate } from "../../approval/approval-rules.ts"
import { StatusNote } from "../../detail/connector-parts.tsx"
import { CONNECTORS_SETTINGS_PATH } from "../../oauth/return-path.ts"
import { OUTLOOK_CALENDAR_DISPLAY } from "../calendar-display.ts"
import { calendarConnectButtonLabel, outlookCalendarDescription } from "../calendar-pane-rules.ts"
import { CalendarPane } from "../calendar-pane.tsx"
import {
  type ApprovalView,
  OUTLOOK_APPROVAL_BLOCKED_TEXT,
  OUTLOOK_APPROVAL_REQUESTED_TEXT,
  toApprovalView,
} from "./outlook-guidance.ts"
import { useMicrosoftCalendarConnection } from "./use-microsoft-calendar-connection.ts"

/**
 * Draws nothing for the views "none" and "approved", as neither leaves the user waiting on the IT
 * team.
 */
const ApprovalRequestedChip = ({ view }: { readonly view: ApprovalView }) => {
  if (view.kind === "blocked") {
    return (
      <StatusNote icon="ph:warning" tone="text-warning">
        {OUTLOOK_APPROVAL_BLOCKED_TEXT}
      </StatusNote>
    )
  }
  if (view.kind !== "waiting") return null
  // Can come out empty, since requestedAt may be null; the note then stands without its date.
  const date = formatRequestDate(view.requestedAt)
  return (
    <StatusNote icon="ph:clock" tone="text-info">
      {OUTLOOK_APPROVAL_REQUESTED_TEXT}
      {date && <span className="mt-1 block type-micro text-muted-foreground">Requested {date}</span>}
    </StatusNote>
  )
}

/**
 * Passes `enabled: true` whatever the login provider is, unlike useCalendarConnection, which asks
 * for the Microsoft status only when the login provider is known and isn't Google.
 */
export const OutlookCalendarPane = () => {
  const microsoft = useMicrosoftCalendarConnection({ enabled: true })
  const { connection, isConnecting } = microsoft
  const view = toApprovalView(microsoft.approval)
  const needsReauth = connection === "needs_reauth"
  // A connection that is loading or unavailable is neither of the two, so it gets a null label and
  // no chip, and the user isn't invited to connect on an unknown state.
  const isConnectable = needsReauth || connection === "not_connected"

  // The actions are started with `void` because they report failures through actionError and don't
  // reject. The disconnect note also shows for needs_reauth, where there is still a connection to
  // give up.
  return (
    <CalendarPane
      display={OUTLOOK_CALENDAR_DISPLAY}
      connection={connection}
      description={outlookCalendarDescription(connection, microsoft.accountEmail)}
      connectLabel={isConnectable ? calendarConnectButtonLabel(isConnecting, needsReauth, view.kind) : null}
      isLoading={microsoft.isLoading}
      isConnecting={isConnecting}
      actionError={microsoft.actionError}
      onConnect={() => void microsoft.connect({ returnPath: CONNECTORS_SETTINGS_PATH })}
      onDisconnect={() => void microsoft.disconnect()}
      onRetry={microsoft.refresh}
    >
      {(needsReauth || connection === "connected") && (
        <FieldNote>
          Disconnecting stops Orvo from reading your Outlook calendar and turns off automatic meeting joining.
        </FieldNote>
      )}
      {isConnectable && <ApprovalRequestedChip view={view} />}
    </CalendarPane>
  )
}
