import type { ReactNode } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { IconTile } from "../artifacts/icon-tile.tsx"
import { CARD_ENTRANCE, CARD_HEADER, CARD_SURFACE } from "./card-classes.ts"
import { useOpensBeside } from "./shown-beside.ts"

interface CardTitleProps {
  /** An icon's name. */
  readonly icon: string
  readonly title: string
  readonly subtitle: string | null
  readonly titleAs?: "p" | "h2" | "h3" | "h4" | undefined
}

export const CardTitle = ({ icon, title, subtitle, titleAs: Title = "p" }: CardTitleProps) => (
  <>
    <IconTile>
      <Icon icon={icon} />
    </IconTile>
    <div className="min-w-0 flex-1">
      <Title className="truncate type-button leading-5">{title}</Title>
      {subtitle !== null && <p className="truncate type-helper text-muted-foreground">{subtitle}</p>}
    </div>
  </>
)

export interface ReferenceCardProps extends CardTitleProps {
  readonly onClick: () => void
  /** What it opens: an artifact's id, or `AGENDA`. */
  readonly opens: string
  readonly "aria-label": string
  /** A preview, under the header. */
  readonly children?: ReactNode
}

/** Something that a message refers to. The whole card opens it. */
export const ReferenceCard = ({ onClick, opens, "aria-label": label, children, ...title }: ReferenceCardProps) => (
  <div className={cn("relative hover:border-border-strong", CARD_SURFACE, CARD_ENTRANCE)}>
    <div className={cn(CARD_HEADER, Boolean(children) && "border-b border-border-subtle")}>
      <CardTitle {...title} />
      <Icon icon="ph:arrows-out-simple" className="text-muted-foreground" />
    </div>
    {children && <div className="overflow-hidden rounded-b">{children}</div>}
    {/* Laid over the text: inside a button, the preview would be hidden from screen readers by the button's name. */}
    <button
      type="button"
      aria-label={label}
      {...useOpensBeside(opens)}
      className={cn("absolute inset-0 rounded", FOCUS_RING)}
      onClick={() => onClick()}
    />
  </div>
)
