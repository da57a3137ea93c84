import type { ComponentProps } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"

export const TranscriptScroller = ({ className, ...props }: ComponentProps<"section">) => (
  <section
    aria-label="Transcript lines"
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the keyboard must be able to scroll it
    tabIndex={0}
    className={cn("relative min-h-0 overflow-y-auto overscroll-contain", FOCUS_RING_INSET, className)}
    {...props}
  />
)
