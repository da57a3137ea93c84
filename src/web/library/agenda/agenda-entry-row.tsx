/*
 * Draws one agenda entry, a topic or an item, as a row: the status glyph at the start, then the
 * text and, below it, the outcome if there is one. The row hands its props on to the toggle, which
 * is a button only when a callback is passed. No state is held here: a click reports the entry's
 * id and the wanted state, and the mark changes when a new `covered` comes down.
 */
import type { ReactNode } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { LiveDot } from "#design-system/status/live-dot.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import type { AgendaItem } from "#web/api/agendas/meeting-agenda.ts"

export type ToggleCoverage = (entryId: string, covered: boolean) => void

type GlyphState = "covered" | "current" | "upcoming"

/**
 * Hidden from screen readers, so each state must also be put in words elsewhere: by `aria-pressed`
 * on the toggle and by the prefix in `AgendaEntryText`.
 */
export const CoverageGlyph = ({ state }: { readonly state: GlyphState }) => (
  <span aria-hidden data-status-glyph={state} className="flex size-6 shrink-0 items-center justify-center">
    {state === "covered" && <Icon icon="ph:check-circle" width={20} className="text-success" />}
    {state === "upcoming" && <span className="size-4 rounded-full border border-control-border" />}
    {state === "current" && (
      <span className="flex size-4 items-center justify-center rounded-full border border-status-in-progress">
        <LiveDot halo={false} className="bg-status-in-progress" />
      </span>
    )}
  </span>
)

interface EntryProps {
  readonly entry: AgendaItem
  /** The topic is being discussed now. */
  readonly isCurrent?: boolean | undefined
  /** When absent, the mark is read-only. */
  readonly onToggle?: ToggleCoverage | undefined
}

export const CoverageToggle = ({ entry: { covered, id, text }, isCurrent, onToggle }: EntryProps) => {
  // `isCurrent` wins over `covered`: a topic that is marked while it is being discussed shows the
  // live dot, though its text is struck through and `aria-pressed` is true.
  const glyph = <CoverageGlyph state={isCurrent ? "current" : covered ? "covered" : "upcoming"} />
  if (!onToggle) return glyph
  return (
    <button
      type="button"
      aria-pressed={covered}
      aria-label={`${text}, covered`}
      className={cn("shrink-0 rounded-full transition-colors hover:bg-secondary", FOCUS_RING_INSET)}
      onClick={() => onToggle(id, !covered)}
    >
      {glyph}
    </button>
  )
}

export const AgendaEntryText = ({ entry: { covered, origin, text } }: Pick<EntryProps, "entry">) => (
  <span className="min-w-0 wrap-anywhere">
    <span className="sr-only">{covered ? "Discussed: " : "Not yet discussed: "}</span>
    <span className={cn(covered && "text-muted-foreground line-through")}>{text}</span>
    {origin === "agentLive" && (
      <Badge variant="informational" data-testid="agenda-added-by-orvo" className="-my-0.5 ml-2 align-middle">
        Added by Orvo
      </Badge>
    )}
  </span>
)

interface AgendaEntryRowProps extends EntryProps {
  /** In place of the plain text. */
  readonly lead?: ReactNode
  readonly className?: string | undefined
}

/**
 * `lead` replaces only the text, so it must show the entry's text itself, as the topic disclosure
 * does through `AgendaEntryText`. `className` styles that line, not the row or the outcome.
 */
export const AgendaEntryRow = ({ lead, className, ...props }: AgendaEntryRowProps) => (
  <div className="flex items-start gap-2 py-1">
    <CoverageToggle {...props} />
    <div className="min-w-0 flex-1 py-0.5">
      <div className={cn("type-helper", className)}>{lead ?? <AgendaEntryText entry={props.entry} />}</div>
      {props.entry.outcome !== null && (
        <p className="mt-0.5 type-helper wrap-anywhere text-secondary-foreground">{props.entry.outcome}</p>
      )}
    </div>
  </div>
)
