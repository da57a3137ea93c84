import type { DataSourceStatus } from "../data-sources/data-source-status.ts"

export type ConnectorCardState = "connected" | "auth_failed" | "not_connected"

export interface OrgApprovalGate {
  readonly kind: "org_approval"
  readonly provider: string
  readonly renderState: "none" | "waiting"
  readonly requestedAt: string | null
  readonly onConnect: () => void
  readonly adminSetup: DataSourceStatus["adminSetup"]
}

/** What an admin of the organisation has to do before the user can connect. */
export type ConnectorGate =
  | OrgApprovalGate
  | { readonly kind: "organization_credential"; readonly provider: string; readonly onOpenSetup: () => void }

export interface DirectAccess {
  readonly kind: "direct"
  readonly approvedByAdmin?: true
  readonly onConnect?: () => void
  readonly onReconnect?: () => void
  /** When the request to the organisation was made, while it is pending. */
  readonly awaitingAdminApprovalAt?: string | null
  readonly capabilityAction?: { readonly label: string; readonly onEnable: () => void }
}

export type ConnectorAccess = DirectAccess | { readonly kind: "gated"; readonly gate: ConnectorGate }

export interface ConnectorCardModel {
  readonly id: string
  readonly name: string
  readonly helperText: string
  readonly icon: string
  readonly state: ConnectorCardState
  readonly access: ConnectorAccess
  readonly isVerifying?: boolean
  /** The last check ended in a transient error. */
  readonly verifyWarning?: boolean
  readonly disabled?: boolean
  readonly detailProvider?: string
  readonly onOpenDetail?: () => void
}

export type OpenDetail = (detailProvider: string) => void

/** The same action is "connect" or "reconnect", by the card's state. */
export const connectActions = (state: ConnectorCardState, connect: () => void) => ({
  ...(state === "not_connected" && { onConnect: connect }),
  ...(state === "auth_failed" && { onReconnect: connect }),
})

const disconnectedLastRank = ({ state }: ConnectorCardModel): number => (state === "not_connected" ? 1 : 0)

export const orderConnectorCards = (cards: ReadonlyArray<ConnectorCardModel>): ReadonlyArray<ConnectorCardModel> =>
  cards.toSorted((a, b) => disconnectedLastRank(a) - disconnectedLastRank(b) || a.name.localeCompare(b.name))
