import type { ComponentProps, KeyboardEvent, ReactNode } from "react"
import { cn } from "../styles/cn.ts"
import { FOCUS_RING, FOCUS_RING_INSET } from "../styles/shared-classes.ts"

const tabId = (idBase: string, value: string) => `${idBase}-tab-${value}`
const panelId = (idBase: string, value: string) => `${idBase}-panel-${value}`

/** The index of the tab that each key moves to, among `count` tabs. */
const MOVES: Readonly<Record<string, (index: number, count: number) => number>> = {
  ArrowRight: (index, count) => (index + 1) % count,
  ArrowLeft: (index, count) => (index + count - 1) % count,
  Home: () => 0,
  End: (_, count) => count - 1,
}

interface TabItem<Value extends string> {
  readonly value: Value
  readonly label: ReactNode
  /** The arrow keys pass over it. */
  readonly disabled?: boolean | undefined
  readonly className?: string | undefined
}

export interface TabListProps<Value extends string> extends Omit<ComponentProps<"div">, "children"> {
  readonly label: string
  readonly items: ReadonlyArray<TabItem<Value>>
  readonly value: Value
  readonly onValueChange: (value: Value) => void
  /** Shared with the `TabPanel`s, so that tabs and panels can refer to each other by id. */
  readonly idBase: string
}

export const TabList = <Value extends string>({
  label,
  items,
  value,
  onValueChange,
  idBase,
  className,
  ...props
}: TabListProps<Value>) => {
  const tabStop = Math.max(
    items.findIndex((item) => item.value === value),
    0,
  )

  const moveFrom = (item: TabItem<Value>, event: KeyboardEvent) => {
    const move = MOVES[event.key]
    if (!move || event.altKey || event.ctrlKey || event.metaKey || event.shiftKey) return
    event.preventDefault()
    const reachable = items.filter(({ disabled }) => !disabled)
    const next = reachable[move(reachable.indexOf(item), reachable.length)]!.value
    onValueChange(next)
    document.getElementById(tabId(idBase, next))?.focus()
  }

  return (
    <div role="tablist" aria-label={label} className={cn("flex gap-1 border-b border-border", className)} {...props}>
      {items.map((item, index) => (
        <button
          key={item.value}
          type="button"
          role="tab"
          id={tabId(idBase, item.value)}
          aria-selected={item.value === value}
          aria-controls={item.value === value ? panelId(idBase, value) : undefined}
          disabled={item.disabled}
          tabIndex={index === tabStop ? 0 : -1}
          className={cn(
            "-mb-px h-10 min-w-0 truncate rounded-t border-b-2 px-3 type-label transition-colors disabled:pointer-events-none disabled:opacity-45",
            item.value === value
              ? "border-primary text-foreground"
              : "border-transparent text-muted-foreground hover:bg-secondary-hover",
            FOCUS_RING_INSET,
            item.className,
          )}
          onClick={() => onValueChange(item.value)}
          onKeyDown={(event) => moveFrom(item, event)}
        >
          {item.label}
        </button>
      ))}
    </div>
  )
}

export interface TabPanelProps extends ComponentProps<"div"> {
  readonly idBase: string
  readonly value: string
  /** Set it to false for a panel that begins with a control. */
  readonly focusable?: boolean | undefined
}

export const TabPanel = ({ idBase, value, focusable = true, className, ...props }: TabPanelProps) => (
  <div
    role="tabpanel"
    id={panelId(idBase, value)}
    aria-labelledby={tabId(idBase, value)}
    tabIndex={focusable ? 0 : undefined}
    className={cn(focusable && ["rounded", FOCUS_RING], className)}
    {...props}
  />
)
