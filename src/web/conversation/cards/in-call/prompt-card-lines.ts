/*
 * Supplies the text around an in-call card: its label, where the call stood, and a quoted line
 * split into speaker and words.
 */
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { CompanionCardKind } from "#web/api/actions/action-records.ts"
import type { PromptCardMeta } from "#web/companion/actions/use-on-call-actions.ts"

export const COMPANION_CARD_LABELS: Readonly<Record<CompanionCardKind, string>> = {
  next_move: "Help me respond",
  catch_up: "Catch me up",
  turn_ask: `Ask ${PRODUCT_NAME}`,
  drill_down: "Tell me more",
  post_meeting: "Post-meeting",
}

/** Where the call stood, for the two kinds of card that are about the call as a whole. */
export const companionMetaLine = (kind: CompanionCardKind, meta: PromptCardMeta | undefined): string | undefined => {
  if (!meta || (kind !== "next_move" && kind !== "catch_up")) return undefined
  const { agendaItemText, elapsedMinutes: minutes } = meta
  // 0.5 gives "Just started", 1 gives "1 minute in" and 12 gives "12 minutes in".
  const elapsed = minutes < 1 ? "Just started" : `${minutes} minute${minutes === 1 ? "" : "s"} in`
  return agendaItemText ? `${elapsed} · On: ${agendaItemText}` : elapsed
}

/**
 * The speaker ends at the first colon followed by a quote, while the text runs to the closing
 * quote at the very end.
 */
const QUOTED_LINE = /^(.+?): ["“](.*)["”]$/s

export const splitQuotedLine = (line: string): { readonly speaker?: string; readonly text: string } => {
  // No match, or empty quoted text, falls back to the whole line.
  const [, speaker, text] = QUOTED_LINE.exec(line) ?? []
  return speaker && text ? { speaker, text } : { text: line }
}
