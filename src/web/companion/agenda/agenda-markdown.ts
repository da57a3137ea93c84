import type { AgendaItem, AgendaTopic, MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import { toSingleLine } from "#web/api/content/display-text.ts"
import { agendaWhenLine } from "./agenda-times.ts"

export const agendaEntryText = ({ origin, text }: AgendaItem): string =>
  origin === "agentLive" ? `${text} (added by Orvo)` : text

export const agendaOutcomeText = (outcome: string): string => toSingleLine(outcome).trim()

export const agendaCoverageLabel = (topic: AgendaTopic, focusTopicId: string | null) => {
  if (topic.covered) return "Covered"
  const hasBegun = topic.id === focusTopicId || topic.outcome !== null || topic.items.some(({ covered }) => covered)
  return hasBegun ? "Partly covered" : "Not yet discussed"
}

const outcomeLines = (prefix: string, { outcome }: AgendaItem): ReadonlyArray<string> =>
  outcome === null ? [] : [`${prefix}Outcome: ${agendaOutcomeText(outcome)}`]

export const agendaTopicMarkdown = (topic: AgendaTopic, focusTopicId: string | null): string =>
  [
    `## ${agendaEntryText(topic)} — ${agendaCoverageLabel(topic, focusTopicId)}`,
    ...topic.items.flatMap((item) => [`- ${agendaEntryText(item)}`, ...outcomeLines("  - ", item)]),
    ...outcomeLines("", topic),
  ].join("\n")

export const agendaMarkdown = (
  { focusTopicId, title, topics }: Pick<MeetingAgenda, "focusTopicId" | "title" | "topics">,
  meetingTitle: string | null,
  start: string | null,
  end: string | null,
): string => {
  const heading = meetingTitle || title
  const header = [`# ${heading}`, heading !== title && title, agendaWhenLine(start, end)].filter(Boolean).join("\n")
  return [header, ...topics.map((topic) => agendaTopicMarkdown(topic, focusTopicId))].join("\n\n")
}
