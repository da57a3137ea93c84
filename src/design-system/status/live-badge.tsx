import type { ComponentProps } from "react"
import { Badge } from "./badge.tsx"
import { LiveDot } from "./live-dot.tsx"

export const LiveBadge = ({ children, ...props }: ComponentProps<"span">) => (
  <Badge variant="secondary" {...props}>
    <LiveDot halo={false} />
    {children}
  </Badge>
)
