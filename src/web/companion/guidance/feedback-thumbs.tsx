import { cn } from "#design-system/styles/cn.ts"
import { CardIconButton } from "./card-icon-button.tsx"

export type Thumb = "down" | "up"

export interface ThumbsProps {
  readonly value?: Thumb | undefined
  /** Gets nothing when the current thumb is clicked again. */
  readonly onChange: (value: Thumb | undefined) => void
  readonly disabled?: boolean | undefined
}

const THUMBS = [
  { thumb: "up", label: "Good suggestion", icon: "ph:thumbs-up", filledIcon: "ph:thumbs-up-fill" },
  { thumb: "down", label: "Bad suggestion", icon: "ph:thumbs-down", filledIcon: "ph:thumbs-down-fill" },
] as const

interface Props extends ThumbsProps {
  readonly withTooltips?: boolean | undefined
  readonly className?: string | undefined
}

export const FeedbackThumbs = ({ value, onChange, disabled = false, withTooltips = false, className }: Props) => (
  <fieldset aria-label="Feedback" className={cn("flex items-center", className)}>
    {THUMBS.map(({ filledIcon, icon, label, thumb }) => (
      <CardIconButton
        key={thumb}
        icon={thumb === value ? filledIcon : icon}
        tooltip={withTooltips ? label : undefined}
        aria-label={label}
        aria-pressed={thumb === value}
        disabled={disabled}
        onClick={() => onChange(thumb === value ? undefined : thumb)}
      />
    ))}
  </fieldset>
)
