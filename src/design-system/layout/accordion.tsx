import { type ComponentProps, createContext, type ReactNode, use, useId, useMemo } from "react"
import { cn } from "../styles/cn.ts"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { Icon } from "../icons/icon.tsx"
import { FOCUS_RING_INSET } from "../styles/shared-classes.ts"
import { useFindableCollapse } from "./use-findable-collapse.ts"

interface AccordionGroup {
  readonly isOpen: (value: string) => boolean
  readonly toggle: (value: string) => void
}

interface AccordionItemState {
  readonly open: boolean
  readonly disabled: boolean
  readonly toggle: () => void
  readonly id: string
}

const GroupContext = createContext<AccordionGroup | null>(null)
const ItemContext = createContext<AccordionItemState | null>(null)

const useItem = (): AccordionItemState => {
  const item = use(ItemContext)
  if (!item) throw new Error("AccordionTrigger/Content must be used within <AccordionItem>")
  return item
}

/** Holds the open state of the items inside it that aren't controlled one by one. */
export const Accordion = ({ isOpen, toggle, children }: AccordionGroup & { readonly children?: ReactNode }) => (
  <GroupContext value={useMemo(() => ({ isOpen, toggle }), [isOpen, toggle])}>{children}</GroupContext>
)

export interface AccordionItemProps extends Omit<ComponentProps<"div">, "onToggle"> {
  readonly value?: string | undefined
  readonly open?: boolean | undefined
  readonly onToggle?: (() => void) | undefined
  readonly disabled?: boolean | undefined
}

export const AccordionItem = ({
  value = "",
  open: givenOpen,
  onToggle,
  disabled = false,
  className,
  ...props
}: AccordionItemProps) => {
  const group = use(GroupContext)
  const id = useId()
  const open = givenOpen ?? group?.isOpen(value)
  if (open === undefined) {
    throw new Error("AccordionItem must be used within <Accordion> unless controlled via open + onToggle")
  }
  const isControlled = givenOpen !== undefined
  const item = useMemo(() => {
    const toggle = () => {
      if (disabled) return
      if (isControlled) onToggle?.()
      else group?.toggle(value)
    }
    return { open, disabled, toggle, id }
  }, [open, disabled, id, isControlled, onToggle, group, value])

  return (
    <ItemContext value={item}>
      <div data-state={open ? "open" : "closed"} className={cn("border-b border-border", className)} {...props} />
    </ItemContext>
  )
}

const TRIGGER_SIZES = {
  md: {
    button: "gap-2 px-2 py-4 type-button text-foreground",
    caret: {
      icon: "ph:caret-right",
      width: 18,
      className: "text-muted-foreground group-aria-expanded/trigger:rotate-90",
    },
  },
  sm: {
    button: "gap-1.5 p-1 type-micro text-muted-foreground enabled:hover:text-foreground",
    caret: { icon: "ph:caret-down", width: 14, className: "-rotate-90 group-aria-expanded/trigger:rotate-0" },
  },
}

export interface AccordionTriggerProps extends Omit<ComponentProps<"button">, "onClick"> {
  readonly size?: keyof typeof TRIGGER_SIZES | undefined
  /** The number of entries inside, shown while the item is closed. */
  readonly count?: number | undefined
  /** Rendered beside the button, so it can contain controls of its own. */
  readonly trailing?: ReactNode
}

export const AccordionTrigger = ({
  size = "md",
  count,
  trailing,
  className,
  children,
  ...props
}: AccordionTriggerProps) => {
  const { open, disabled, toggle, id } = useItem()
  const { button, caret } = TRIGGER_SIZES[size]
  return (
    <h3 className="flex items-center gap-2">
      <button
        type="button"
        id={`${id}-trigger`}
        aria-expanded={open}
        aria-controls={`${id}-content`}
        disabled={disabled}
        className={cn(
          "group/trigger flex min-w-0 flex-1 items-center rounded text-start transition-colors enabled:hover:bg-secondary-hover",
          "disabled:cursor-not-allowed disabled:opacity-45",
          FOCUS_RING_INSET,
          button,
          size === "md" && (hasDisplayContent(trailing) ? "-ml-2" : "-mx-2"),
          className,
        )}
        onClick={toggle}
        {...props}
      >
        <Icon {...caret} className={cn("transition-transform", caret.className)} />
        {children}
        {!open && count !== undefined && (
          <span className="ml-auto type-micro text-muted-foreground tabular-nums">{count}</span>
        )}
      </button>
      {trailing}
    </h3>
  )
}

/** `className` goes to the innermost box, so that spacing given by the caller collapses with the content. */
export const AccordionContent = ({ className, ...props }: ComponentProps<"div">) => {
  const item = useItem()
  const { gridRef, contentRef, isClipped, onTransitionOver } = useFindableCollapse(item)
  return (
    <section
      ref={gridRef}
      id={`${item.id}-content`}
      aria-labelledby={`${item.id}-trigger`}
      className={cn(
        "grid grid-cols-1 transition-[grid-template-rows,opacity]",
        item.open ? "grid-rows-[1fr]" : "grid-rows-[0fr] opacity-0",
      )}
      onTransitionEnd={onTransitionOver}
      onTransitionCancel={onTransitionOver}
    >
      <div ref={contentRef} data-collapse-content className={cn("min-h-0", isClipped && "overflow-hidden")}>
        <div className={className} {...props} />
      </div>
    </section>
  )
}
