import { PILL_ROW_HEIGHT, type PillPresentation } from "#contract/overlay/overlay-measures.ts"
import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { OVERLAY_ICONS } from "../overlay-icons.ts"

/** The padding keeps descenders visible, which `truncate` would cut off at this line height. */
export const PILL_LABEL = "truncate py-1 font-display text-xs/none"

const TREATMENTS = {
  prompt: { control: "disabled:opacity-45", disc: "bg-plate text-primary" },
  stop: { control: "disabled:opacity-60", disc: "border bg-background text-foreground" },
}

interface PillControlProps {
  readonly name: string
  readonly treatment: keyof typeof TREATMENTS
  readonly presentation: PillPresentation
  readonly label: string
  readonly icon: string
  readonly busy: boolean
  readonly disabled: boolean
  readonly onClick: () => void
}

/** A button in the vertical pill: an icon on a disc and, if there is room, its label. */
export const PillControl = ({ busy, icon, label, name, presentation, treatment, ...button }: PillControlProps) => {
  const { control, disc } = TREATMENTS[treatment]
  return (
    <button
      type="button"
      data-pill-control={name}
      aria-label={label}
      aria-busy={busy}
      className={cn(
        "relative flex items-center gap-2 rounded-full transition-opacity enabled:hover:opacity-80",
        FOCUS_RING,
        control,
      )}
      style={{ height: PILL_ROW_HEIGHT[presentation][treatment] }}
      {...button}
    >
      <span className={cn("grid size-6 shrink-0 place-items-center rounded-full", disc)}>
        {busy ? <Icon icon={OVERLAY_ICONS.busy} className="animate-spin text-foreground" /> : <Icon icon={icon} />}
      </span>
      {presentation === "expanded" && <span className={PILL_LABEL}>{label}</span>}
    </button>
  )
}
