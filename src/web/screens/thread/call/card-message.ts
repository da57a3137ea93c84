import type { MeetingCompanionCardAction } from "#web/api/actions/action-records.ts"
import type { PendingCardTurn } from "#web/companion/actions/use-on-call-actions.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

type Card = Pick<MeetingCompanionCardAction, "cardId" | "cardKind" | "drillDownEnabled" | "sourceLine">

/** An assistant's message that is drawn as the card of an in-call action. */
export const cardMessage = (id: string, content: string, card: Card): DisplayMessage => ({
  id,
  role: "assistant",
  content,
  actions: [{ type: "meeting_companion_card", sourceTurnKey: null, attemptId: null, ...card }],
})

/** The call panel has no room for a longer answer, so its cards don't offer one. */
export const pendingCardMessage = (
  { card, content, id, role }: PendingCardTurn,
  surface: "chat" | "panel",
): DisplayMessage => {
  if (!card) return { id, role, content }
  const { cardId, kind: cardKind, sourceLine } = card
  const drillDownEnabled = surface === "chat" && cardKind !== "catch_up"
  return cardMessage(id, content, { cardId, cardKind, drillDownEnabled, sourceLine })
}
