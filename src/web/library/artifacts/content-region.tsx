import type { ReactNode, Ref } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"

interface ContentRegionProps {
  readonly label?: string | undefined
  readonly ref?: Ref<HTMLElement>
  readonly children: ReactNode
}

/** The scroll area below an artifact's header. */
export const ContentRegion = ({ label = "Artifact content", ref, children }: ContentRegionProps) => (
  <section
    ref={ref}
    aria-label={label}
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the keyboard must be able to scroll it
    tabIndex={0}
    className={cn("relative min-h-0 flex-1 overflow-y-auto p-6", FOCUS_RING_INSET)}
  >
    {children}
  </section>
)
