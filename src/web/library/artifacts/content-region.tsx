import type { ReactNode } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"

/** What scrolls under an artifact's header. */
export const ContentRegion = ({ children }: { readonly children: ReactNode }) => (
  <section
    aria-label="Artifact content"
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the keyboard must be able to scroll it
    tabIndex={0}
    className={cn("relative min-h-0 flex-1 overflow-y-auto p-6", FOCUS_RING_INSET)}
  >
    {children}
  </section>
)
