import { Badge } from "../status/badge.tsx"
import { cn } from "../styles/cn.ts"

/** Looks like a radio button, for a picker that contains the real input itself. */
export const RadioDot = ({ selected }: { readonly selected: boolean }) => (
  <span
    aria-hidden
    className={cn(
      "flex size-4 shrink-0 items-center justify-center rounded-full border",
      selected ? "border-primary" : "border-input",
    )}
  >
    {selected && <span className="size-2 rounded-full bg-primary" />}
  </span>
)

/** Marks the choice that is in effect, while another one may be selected. */
export const CurrentBadge = () => (
  <Badge variant="secondary" className="shrink-0">
    Current
  </Badge>
)
