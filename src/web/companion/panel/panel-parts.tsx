import { type ReactNode, useLayoutEffect, useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { TabPanel, type TabPanelProps } from "#design-system/layout/tabs.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"

interface HeaderProps {
  readonly title: string
  readonly closeLabel: string
  readonly onClose: () => void
  /** The lines under the title. */
  readonly children: ReactNode
}

export const PanelHeader = ({ children, closeLabel, onClose, title }: HeaderProps) => (
  <div className="shrink-0 px-6 pt-4 pb-2">
    <div className="flex items-center justify-between gap-3">
      <h2 title={title} dir="auto" className="truncate type-title font-medium">
        {title}
      </h2>
      <Button variant="ghost" size="icon" aria-label={closeLabel} className="-mr-3" onClick={() => onClose()}>
        <Icon icon="ph:x" className="text-muted-foreground" />
      </Button>
    </div>
    {children}
  </div>
)

/** The scrolling area under a panel's tabs. Each tab begins at its top. */
export const PanelScrollArea = (props: Omit<TabPanelProps, "className" | "ref">) => {
  const ref = useRef<HTMLDivElement>(null)
  const shownTab = useRef(props.value)
  useLayoutEffect(() => {
    if (shownTab.current !== props.value && ref.current) ref.current.scrollTop = 0
    shownTab.current = props.value
  }, [props.value])
  return (
    <TabPanel
      ref={ref}
      className={cn("relative flex min-h-0 flex-1 flex-col overflow-y-auto rounded-none", FOCUS_RING_INSET)}
      {...props}
    />
  )
}
