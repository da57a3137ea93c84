/*
 * Lays out a card as an optional header above a list of rows with a fixed height. Both heights
 * come from the skeleton's constants, so a change there resizes the placeholder and the real card
 * together.
 */
import type { ReactNode } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { CardIconButton } from "#web/companion/guidance/card-icon-button.tsx"
import { CardRegion } from "../card-parts.tsx"
import { LIST_CARD_HEADER_HEIGHT, LIST_CARD_ROW_HEIGHT } from "./list-card-skeleton.tsx"

interface ListCardProps {
  readonly title?: string | undefined
  /**
   * Drawn inside the header, so an icon without a title or onClose doesn't appear.
   */
  readonly icon?: string | undefined
  readonly onClose?: (() => void) | undefined
  /** `ListCardRow`s. */
  readonly children: ReactNode
}

/**
 * With onClose but no title, the header still appears with empty text, whose flex-1 keeps the
 * button at the far end.
 */
export const ListCard = ({ title, icon, onClose, children }: ListCardProps) => (
  <CardRegion label={title} className="gap-0 p-0">
    {(title || onClose) && (
      <div
        className="flex items-center gap-3 border-b border-border-subtle pr-2.5 pl-4"
        style={{ height: LIST_CARD_HEADER_HEIGHT }}
      >
        {icon && <Icon icon={icon} className="mx-2 text-muted-foreground" />}
        <TruncatedText text={title ?? ""} dir="auto" className="flex-1 type-button leading-5" />
        {onClose && <CardIconButton icon="ph:x" aria-label="Close" onClick={() => onClose()} />}
      </div>
    )}
    <ul className="divide-y divide-border-subtle">{children}</ul>
  </CardRegion>
)

interface ListCardRowProps {
  readonly leading: ReactNode
  readonly title: string
  readonly status?: ReactNode
  readonly supporting: string
  readonly trailing?: ReactNode
}

/**
 * The height is fixed, so long text has to be cut off rather than wrap. min-w-0 lets the middle
 * column shrink below its text's width, which keeps the trailing control inside the row.
 */
export const ListCardRow = ({ leading, title, status, supporting, trailing }: ListCardRowProps) => (
  <li className="flex items-center gap-3 px-4" style={{ height: LIST_CARD_ROW_HEIGHT }}>
    {leading}
    <div className="min-w-0 flex-1">
      <div className="flex items-center gap-2">
        <span className="truncate type-button leading-5">{title}</span>
        {status}
      </div>
      <TruncatedText text={supporting} dir="auto" className="type-helper text-muted-foreground" />
    </div>
    {trailing}
  </li>
)
