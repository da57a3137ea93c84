/*
 * Draws the first step's pain points as a grid of toggle buttons. It keeps no state: the caller
 * passes the chosen ids in, and each press hands back a whole new list through onChange, which
 * comes down again as value.
 */
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import type { PainPoint } from "#web/api/onboarding/onboarding.ts"
import { PAIN_POINT_OPTIONS, type PainPointOption } from "./pain-point-options.ts"
import { StepHeading } from "../step-heading.tsx"

/**
 * The button knows nothing of its id; the step closes over it in onToggle.
 */
interface ChoiceProps extends Omit<PainPointOption, "id"> {
  readonly isChosen: boolean
  readonly onToggle: () => void
}

/**
 * The check is always in the layout and only fades, so a label doesn't rewrap when its button is
 * pressed. aria-pressed carries the choice to assistive technology.
 */
const PainPointChoice = ({ icon, isChosen, label, onToggle }: ChoiceProps) => (
  <button
    type="button"
    aria-pressed={isChosen}
    className={cn(
      "flex min-h-16 items-center gap-3 rounded border py-3 pr-4 pl-3 text-left transition-colors hover:bg-secondary-hover",
      isChosen ? "border-control-border bg-secondary-hover" : "border-border",
      FOCUS_RING,
    )}
    onClick={onToggle}
  >
    <span className="grid size-8 shrink-0 place-items-center rounded bg-icon-plate">
      <Icon icon={icon} className={isChosen ? "text-primary" : "text-muted-foreground"} />
    </span>
    <span className="min-w-0 flex-1 type-button leading-5 text-pretty">{label}</span>
    <Icon icon="ph:check" className={cn("text-primary transition-opacity", !isChosen && "opacity-0")} />
  </button>
)

interface Props {
  readonly error: string | null
  readonly value: ReadonlyArray<PainPoint>
  readonly onChange: (value: ReadonlyArray<PainPoint>) => void
}

export const PainPointsStep = ({ error, onChange, value }: Props) => (
  <div className="m-auto w-full max-w-[720px]">
    <StepHeading title="Which of these sound familiar?">Pick any that apply.</StepHeading>
    {error !== null && (
      <p role="alert" className="mt-6 type-helper text-destructive">
        {error}
      </p>
    )}
    {/* oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a fieldset would need a legend in sight */}
    <div role="group" aria-label="Pain points" className="mt-8 grid gap-3 md:grid-cols-2">
      {PAIN_POINT_OPTIONS.map(({ id, ...option }) => {
        // With miss_key_details chosen, a press on post_call_followups appends it, and a press on
        // miss_key_details leaves an empty list. New ids therefore go to the end, in the order of
        // choosing.
        const isChosen = value.includes(id)
        return (
          <PainPointChoice
            key={id}
            {...option}
            isChosen={isChosen}
            onToggle={() => onChange(isChosen ? value.filter((other) => other !== id) : [...value, id])}
          />
        )
      })}
    </div>
  </div>
)
