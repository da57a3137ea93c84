import { useId } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { SCALE_VALUES, type ScaleConfig, type ScaleValue } from "./personality-scales.ts"

const ALIGNMENT = { 1: "items-start", 2: "items-center", 3: "items-end" }

interface Props extends Omit<ScaleConfig, "key"> {
  readonly value: ScaleValue
  readonly onChange: (step: ScaleValue) => void
}

export const PersonalityScaleControl = ({ label, steps, value, onChange, defaultValue, previewSentences }: Props) => {
  const id = useId()
  return (
    <fieldset aria-describedby={`${id}-sample`} className="min-w-0">
      <legend className="type-button">{label}</legend>
      <div className="relative mt-1 grid grid-cols-3">
        <span aria-hidden className="absolute inset-x-2.5 top-5 h-px bg-border-strong" />
        {SCALE_VALUES.map((step) => (
          <label key={step} className={cn("group/step relative flex cursor-pointer flex-col", ALIGNMENT[step])}>
            <span className="relative mt-2.5 flex size-5 items-center justify-center">
              {step === defaultValue && <span aria-hidden className="absolute -top-2.5 h-1.5 w-px bg-control-border" />}
              <input
                type="radio"
                name={id}
                aria-label={`${steps[step - 1]}${step === defaultValue ? " (default)" : ""}`}
                checked={step === value}
                onChange={() => onChange(step)}
                className={cn(
                  // Covers the line with the ground of the page or of the settings dialog.
                  "bg-background not-checked:in-[[role=dialog]]:bg-popover",
                  "cursor-pointer appearance-none rounded-full border border-control-border transition-colors",
                  "not-checked:group-hover/step:border-foreground checked:border-primary checked:bg-primary",
                  "outline-offset-2 outline-ring focus-visible:outline-2 forced-colors:appearance-auto",
                  step === 2 ? "size-4.5" : "size-3.5",
                )}
              />
            </span>
            <span className={cn("mt-1 type-helper", step !== value && "text-muted-foreground")}>{steps[step - 1]}</span>
          </label>
        ))}
      </div>
      {/* All three lie in one cell, so that a longer reply doesn't move the scales below from under the pointer. */}
      <div className="mt-3 grid items-start">
        {SCALE_VALUES.map((step) => (
          <p
            key={step}
            {...(step === value ? { id: `${id}-sample` } : { "aria-hidden": true })}
            className={cn(
              "col-start-1 row-start-1 border-l border-border pl-3 type-helper text-pretty text-muted-foreground",
              step !== value && "invisible",
            )}
          >
            {previewSentences[step - 1]}
          </p>
        ))}
      </div>
    </fieldset>
  )
}
