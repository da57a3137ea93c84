import { GOOGLE_CALENDAR_DISPLAY, OUTLOOK_CALENDAR_DISPLAY } from "../calendar/calendar-display.ts"
import { GOOGLE_CALENDAR_INTEGRATION, MICROSOFT_CALENDAR_INTEGRATION } from "../calendar/calendar-integrations.ts"
import type { useGoogleCalendarConnection } from "../calendar/google/use-google-calendar-connection.ts"
import { toApprovalView } from "../calendar/outlook/outlook-guidance.ts"
import type { useMicrosoftCalendarConnection } from "../calendar/outlook/use-microsoft-calendar-connection.ts"
import { CONNECTORS_SETTINGS_PATH } from "../oauth/return-path.ts"
import { connectActions, type ConnectorCardModel, type OpenDetail } from "./connector-card-model.ts"

/** Null where the state isn't known: such a calendar has no card. */
const CARD_STATES = {
  connected: "connected",
  needs_reauth: "auth_failed",
  not_connected: "not_connected",
  loading: null,
  unavailable: null,
} as const

const detailOf = (detailProvider: string, openDetail: OpenDetail) => ({
  detailProvider,
  onOpenDetail: () => openDetail(detailProvider),
})

export const googleCalendarCard = (
  google: Pick<ReturnType<typeof useGoogleCalendarConnection>, "connect" | "integrationConnection">,
  openDetail: OpenDetail,
): ConnectorCardModel | null => {
  const id = GOOGLE_CALENDAR_INTEGRATION.name
  const state = CARD_STATES[google.integrationConnection(id)]
  if (state === null) return null
  return {
    ...GOOGLE_CALENDAR_DISPLAY,
    id,
    state,
    access: { kind: "direct", ...connectActions(state, () => void google.connect(GOOGLE_CALENDAR_INTEGRATION)) },
    ...(state !== "not_connected" && detailOf(id, openDetail)),
  }
}

export const outlookCalendarCard = (
  microsoft: Pick<ReturnType<typeof useMicrosoftCalendarConnection>, "approval" | "connect" | "connection">,
  openDetail: OpenDetail,
): ConnectorCardModel | null => {
  const id = MICROSOFT_CALENDAR_INTEGRATION.name
  const state = CARD_STATES[microsoft.connection]
  if (state === null) return null
  const approval = toApprovalView(microsoft.approval)
  const hasDetail = state !== "not_connected" || approval.kind === "waiting" || approval.kind === "blocked"
  return {
    ...OUTLOOK_CALENDAR_DISPLAY,
    id,
    state,
    access: {
      kind: "direct",
      ...connectActions(state, () => void microsoft.connect({ returnPath: CONNECTORS_SETTINGS_PATH })),
      ...(state !== "connected" && approval.kind === "waiting" && { awaitingAdminApprovalAt: approval.requestedAt }),
    },
    ...(hasDetail && detailOf(id, openDetail)),
  }
}
