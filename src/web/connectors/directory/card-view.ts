/*
 * Derives from a card's model what it displays and which actions it offers, so that the components
 * need not repeat the conditions. Nothing is offered on a gated card or during a check.
 */
import { formatRequestDate } from "../approval/approval-rules.ts"
import type { ConnectorAccess, ConnectorCardModel } from "../cards/connector-card-model.ts"

const requestedAtOf = (access: ConnectorAccess) => {
  if (access.kind === "direct") return access.awaitingAdminApprovalAt
  return access.gate.kind === "org_approval" && access.gate.renderState === "waiting" ? access.gate.requestedAt : null
}

/** What a card shows and offers. */
export const connectorCardView = ({ access, isVerifying = false, onOpenDetail, state }: ConnectorCardModel) => {
  const direct = access.kind === "direct" ? access : null
  const isIdle = direct !== null && !isVerifying
  // A card with onOpenDetail but no connect or reconnect action of its own opens as a whole. When
  // "not_connected", it then shows the gear but no plus button.
  const wholeCardOpens = isIdle && onOpenDetail !== undefined && !direct.onConnect && !direct.onReconnect
  return {
    direct,
    gate: access.kind === "gated" ? access.gate : null,
    requestedDate: formatRequestDate(requestedAtOf(access)),
    wholeCardOpens,
    showConnect: isIdle && state === "not_connected" && !wholeCardOpens,
    showReconnect: isIdle && state === "auth_failed" && !wholeCardOpens,
    showDetail: isIdle && onOpenDetail !== undefined,
    capabilityAction: isIdle && state === "connected" ? direct.capabilityAction : undefined,
  }
}
