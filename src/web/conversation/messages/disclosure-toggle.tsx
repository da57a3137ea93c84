import type { ReactNode } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"

interface DisclosureToggleProps {
  readonly isExpanded: boolean
  readonly onToggle: () => void
  readonly children: ReactNode
}

/** One muted line that opens a list under it: a reply's work trace, or its sources. */
export const DisclosureToggle = ({ isExpanded, onToggle, children }: DisclosureToggleProps) => (
  <button
    type="button"
    aria-expanded={isExpanded}
    className={cn(
      "flex w-fit max-w-full items-center gap-2 rounded py-0.5 text-start type-helper text-muted-foreground transition-colors hover:text-foreground",
      FOCUS_RING,
    )}
    onClick={onToggle}
  >
    {children}
    <Icon icon="ph:caret-down" width={12} className={cn("transition-transform", isExpanded && "rotate-180")} />
  </button>
)

/** The list under a toggle, behind a line that hangs from the middle of the toggle's first icon. */
export const DISCLOSED_LIST =
  "mt-1 ml-2 animate-fade-in border-l border-border pl-3.5 type-helper text-muted-foreground"

export const DISCLOSED_STEP = "flex min-h-7 flex-wrap items-center gap-x-2 gap-y-1 py-0.5"
