import { LiveDot } from "#design-system/status/live-dot.tsx"

export const LiveLabel = () => (
  <output aria-label="Live" className="flex h-5 items-center gap-2 ps-0.75 type-compact-button text-foreground">
    <LiveDot />
    Live
  </output>
)
