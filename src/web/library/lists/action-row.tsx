import type { ComponentProps, ReactNode } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { ROW_ACTION_SLOT_CLASSES } from "#design-system/styles/shared-classes.ts"
import { TimeAgo } from "#web/account/time-ago.ts"

/** The ring goes around the whole row, although its button ends before the menu's. */
const ROW = "group/row flex min-h-8 items-center rounded pr-1 ring-ring ring-inset has-[>button:focus-visible]:ring-2"
const HOVERED = "hover:bg-secondary-hover has-aria-expanded:bg-secondary-hover"
const MAIN = "flex min-w-0 flex-1 items-center gap-2.5 self-stretch pr-1.5 pl-2.5 text-start outline-hidden"

/** Touch screens can't hover, so the menu is always visible there. */
const SLOT_ON_TOUCH = "pointer-coarse:w-6 pointer-coarse:pl-1 pointer-coarse:opacity-100"

/** Hides only the icon: the button keeps its width, its place in the tab order and its accessible name. */
const STILL_SLOT =
  "flex shrink-0 pl-1 **:[svg]:invisible group-focus-within/row:**:[svg]:visible group-hover/row:**:[svg]:visible has-aria-expanded:**:[svg]:visible pointer-coarse:**:[svg]:visible"

interface ActionRowProps extends Pick<ComponentProps<"button">, "children" | "disabled"> {
  /** When absent, the row isn't a button. */
  readonly onOpen?: (() => void) | undefined
  /** The button's accessible name, in place of its content. */
  readonly label?: string | undefined
  /** Content outside the button, because its `label` would hide it from screen readers. */
  readonly leading?: ReactNode
  readonly trailing?: ReactNode
  readonly active?: boolean | undefined
  /** Shown on hover and focus. */
  readonly menu?: ReactNode
  /** Nothing moves or fades on hover: for rows with columns, many of which pass under the pointer in a scroll. */
  readonly isStill?: boolean | undefined
  readonly mainClassName?: string | undefined
}

/** A row that opens something, with a menu at its end. */
export const ActionRow = ({
  onOpen,
  label,
  leading,
  trailing,
  active = false,
  disabled,
  menu,
  isStill,
  mainClassName,
  children,
}: ActionRowProps) => (
  <div className={cn(ROW, !isStill && "transition-colors", active ? "bg-selected" : HOVERED)}>
    {leading && <span className="flex pl-2.5">{leading}</span>}
    {onOpen ? (
      <button
        type="button"
        disabled={disabled}
        aria-label={label}
        aria-current={active ? "page" : undefined}
        className={cn(MAIN, mainClassName)}
        onClick={() => onOpen()}
      >
        {children}
      </button>
    ) : (
      <div className={cn(MAIN, mainClassName)}>{children}</div>
    )}
    {trailing}
    {menu && <div className={isStill ? STILL_SLOT : cn(ROW_ACTION_SLOT_CLASSES, SLOT_ON_TOUCH)}>{menu}</div>}
  </div>
)

export const RowTime = ({ time }: { readonly time: string | Date }) => (
  <span className="shrink-0 type-micro text-muted-foreground tabular-nums">
    <TimeAgo time={time} />
  </span>
)
