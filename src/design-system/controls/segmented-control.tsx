import type { KeyboardEvent } from "react"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"
import { FOCUS_RING_INSET } from "../styles/shared-classes.ts"

export interface SegmentedOption<Value extends string> {
  readonly value: Value
  readonly label: string
  /** An icon's name. */
  readonly icon: string
}

export interface SegmentedControlProps<Value extends string> {
  readonly label: string
  readonly options: ReadonlyArray<SegmentedOption<Value>>
  readonly value: Value
  readonly onValueChange: (value: Value) => void
  readonly iconOnly?: boolean | undefined
  readonly className?: string | undefined
}

const ARROW_STEPS: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowLeft: -1 }

/** One choice among a few, in a row of buttons, that takes effect at once. */
export const SegmentedControl = <Value extends string>({
  label,
  options,
  value,
  onValueChange,
  iconOnly = false,
  className,
}: SegmentedControlProps<Value>) => {
  // Steps from the focused button, not from `value`: the focus is ahead of it when keys come faster than renders.
  const stepFrom = (index: number) => (event: KeyboardEvent<HTMLButtonElement>) => {
    const step = ARROW_STEPS[event.key]
    if (step === undefined) return
    event.preventDefault()
    const next = (index + step + options.length) % options.length
    event.currentTarget.parentElement?.querySelectorAll("button")[next]?.focus()
    onValueChange(options[next]!.value)
  }

  return (
    <div role="radiogroup" aria-label={label} className={cn("inline-flex gap-0.5 rounded border p-0.5", className)}>
      {options.map((option, index) => {
        const isChecked = option.value === value
        return (
          <button
            key={option.value}
            type="button"
            // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an input can't hold an icon and a label
            role="radio"
            aria-checked={isChecked}
            aria-label={iconOnly ? option.label : undefined}
            tabIndex={isChecked ? 0 : -1}
            className={cn(
              "flex h-7 items-center gap-2 rounded type-label transition-colors",
              iconOnly ? "px-1.5" : "px-3",
              isChecked ? "bg-selected text-foreground" : "text-muted-foreground hover:bg-secondary-hover",
              FOCUS_RING_INSET,
            )}
            onClick={() => onValueChange(option.value)}
            onKeyDown={stepFrom(index)}
          >
            <Icon icon={option.icon} className={cn(isChecked && "text-primary")} />
            {!iconOnly && option.label}
          </button>
        )
      })}
    </div>
  )
}
