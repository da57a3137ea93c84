/*
 * Shows an agenda that can't be marked, by bringing public and signed-in forms to the props of the
 * same section. No toggle is passed for either, so the glyphs are not buttons.
 */
import type { AgendaItem, AgendaTopic, SharedMeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import type { PublicAgendaBody } from "#web/api/agendas/public-agenda.ts"
import { AgendaSection } from "./agenda-section.tsx"
import { agendaStatusLine } from "./agenda-status.ts"

export type ReadOnlyAgenda =
  | { readonly form: "public"; readonly agenda: PublicAgendaBody }
  | { readonly form: "owner" | "shared"; readonly agenda: SharedMeetingAgenda }

type PublicTopic = PublicAgendaBody["topics"][number]

/**
 * `kind` is a constant here, needed only to complete the type. Spreading `false` adds nothing, so
 * `origin` is absent unless Orvo added the entry.
 */
const toItem = ({ addedByOrvo, covered, outcome, text }: PublicTopic["items"][number], id: string): AgendaItem => ({
  id,
  text,
  kind: "tell",
  covered,
  outcome,
  ...(addedByOrvo && { origin: "agentLive" }),
})

/** Public agendas have no ids, so positions are used instead. */
const toTopic = (topic: PublicTopic, index: number): AgendaTopic => ({
  ...toItem(topic, String(index)),
  items: topic.items.map((item, itemIndex) => toItem(item, `${index}.${itemIndex}`)),
})

/**
 * The public form passes no `status`, so it has no live region at all, and no topic is current.
 */
export const AgendaView = ({ view: { form, agenda } }: { readonly view: ReadOnlyAgenda }) =>
  form === "public" ? (
    <AgendaSection name="Meeting agenda" topics={agenda.topics.map(toTopic)} focusTopicId={null} />
  ) : (
    <AgendaSection
      name="Meeting agenda"
      status={agendaStatusLine(agenda.health)}
      topics={agenda.topics}
      focusTopicId={agenda.focusTopicId}
    />
  )
