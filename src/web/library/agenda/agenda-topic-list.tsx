/*
 * Lists an agenda's topics, each with a row of its own and, if it has items, a nested list that
 * its text opens and closes. The list marks the topic in focus as current and hands the toggle
 * callback down to topics and items alike. Whether a topic is open is state of its row, derived
 * from the marks until the user clicks.
 */
import { useId, useState } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import type { AgendaTopic } from "#web/api/agendas/meeting-agenda.ts"
import { AgendaEntryRow, AgendaEntryText, type ToggleCoverage } from "./agenda-entry-row.tsx"

interface DisclosureProps {
  readonly topic: AgendaTopic
  readonly isExpanded: boolean
  readonly itemsId: string
  readonly onClick: () => void
}

export const TopicDisclosureButton = ({ topic, isExpanded, itemsId, onClick }: DisclosureProps) => {
  // Counts the items only, not the topic's own mark: a covered topic with one of two items covered
  // shows 1/2.
  const [covered, all] = [topic.items.filter((item) => item.covered).length, topic.items.length]
  return (
    <button
      type="button"
      aria-expanded={isExpanded}
      aria-controls={itemsId}
      className={cn("group/topic flex w-full items-start justify-between gap-3 rounded text-start", FOCUS_RING)}
      onClick={onClick}
    >
      <AgendaEntryText entry={topic} />
      <span className="flex h-5 shrink-0 items-center gap-2 type-micro text-muted-foreground tabular-nums transition-colors group-hover/topic:text-foreground">
        <span aria-hidden>{`${covered}/${all}`}</span>
        <span className="sr-only">{` ${covered} of ${all} covered`}</span>
        <Icon icon={isExpanded ? "ph:caret-down" : "ph:caret-right"} width={12} />
      </span>
    </button>
  )
}

interface TopicRowProps {
  readonly topic: AgendaTopic
  readonly isCurrent: boolean
  readonly onToggle?: ToggleCoverage | undefined
}

/** A topic is expanded while it has open items, unless the user has toggled it. */
export const AgendaTopicRow = ({ topic, isCurrent, onToggle }: TopicRowProps) => {
  const itemsId = useId()
  // Null means that the user hasn't chosen, so the marks decide.
  const [choice, setChoice] = useState<boolean | null>(null)
  // Without a choice, a covered topic with one of two items open is expanded, and collapses when
  // the second is covered, unless it is current.
  const isExpanded = choice ?? (isCurrent || !topic.covered || topic.items.some((item) => !item.covered))
  const hasItems = topic.items.length > 0
  // Inverts what is on screen, not `choice`, so the first click on a topic that opened by itself
  // closes it. From then on changed marks no longer move it.
  const disclosure = { topic, isExpanded, itemsId, onClick: () => setChoice(!isExpanded) }
  return (
    <li aria-current={isCurrent ? "step" : undefined} className="relative py-2">
      {isCurrent && <span className="sr-only">Currently discussing</span>}
      <AgendaEntryRow
        entry={topic}
        isCurrent={isCurrent}
        onToggle={onToggle}
        className="type-button leading-5"
        lead={hasItems ? <TopicDisclosureButton {...disclosure} /> : undefined}
      />
      {hasItems && (
        <ol id={itemsId} hidden={!isExpanded} className="pl-7">
          {topic.items.map((item) => (
            <li key={item.id}>
              <AgendaEntryRow entry={item} onToggle={onToggle} />
            </li>
          ))}
        </ol>
      )}
    </li>
  )
}

export interface AgendaTopicListProps {
  readonly topics: ReadonlyArray<AgendaTopic>
  readonly focusTopicId: string | null
  readonly onToggle?: ToggleCoverage | undefined
}

/**
 * Rows are keyed by topic id, so a user's choice survives a poll that brings new topic objects. A
 * null `focusTopicId` matches no topic.
 */
export const AgendaTopicList = ({ topics, focusTopicId, onToggle }: AgendaTopicListProps) => (
  <ol className="divide-y divide-border-subtle">
    {topics.map((topic) => (
      <AgendaTopicRow key={topic.id} topic={topic} isCurrent={topic.id === focusTopicId} onToggle={onToggle} />
    ))}
  </ol>
)
