/*
 * Frames a topic list as a named section, with an optional status line above it and a sentence in
 * place of an empty list. It takes `name` and `status` for itself and passes the other props to
 * the list untouched, so the caller decides on focus and on whether marks can be changed.
 */
import { AgendaTopicList, type AgendaTopicListProps } from "./agenda-topic-list.tsx"

interface AgendaSectionProps extends AgendaTopicListProps {
  readonly name: string
  /** Null renders an empty live region, so that the first status is announced. Undefined renders none. */
  readonly status?: string | null
}

const STATUS_LINE = "mb-2 flex items-start gap-2 type-helper text-muted-foreground"

export const AgendaSection = ({ name, status, ...list }: AgendaSectionProps) => (
  <section aria-label={name} className="relative">
    {status !== undefined && (
      <output className={status === null ? "sr-only" : STATUS_LINE}>
        {status !== null && (
          <>
            <span aria-hidden className="mx-2.25 mt-1.75 size-1.5 shrink-0 rounded-full bg-current" />
            <span>{status}</span>
          </>
        )}
      </output>
    )}
    {list.topics.length > 0 ? (
      <AgendaTopicList {...list} />
    ) : (
      <p className="type-helper text-muted-foreground">This agenda has no topics yet.</p>
    )}
  </section>
)
