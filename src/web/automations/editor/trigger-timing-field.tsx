import { useId } from "react"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Input } from "#design-system/fields/input.tsx"
import { LabelledSelect } from "./labelled-select.tsx"
import { type TriggerTiming, withDirection } from "./trigger-timing.ts"

const DIRECTIONS = [
  { value: "at", label: "At event time" },
  { value: "before", label: "Before event time" },
  { value: "after", label: "After event time" },
] as const

const UNITS = [
  { value: "minutes", label: "minutes" },
  { value: "hours", label: "hours" },
] as const

interface Props {
  readonly timing: TriggerTiming
  readonly isRefused: boolean
  readonly disabled: boolean
  readonly onChange: (timing: TriggerTiming) => void
}

export const TriggerTimingField = ({ timing, isRefused, disabled, onChange }: Props) => {
  const noteId = useId()
  return (
    <div className="flex flex-col gap-1.5">
      <div className="grid items-end gap-x-4 gap-y-2 sm:grid-cols-2">
        <LabelledSelect
          label="Timing"
          value={timing.direction}
          items={DIRECTIONS}
          disabled={disabled}
          onValueChange={(direction) => onChange(withDirection(timing, direction))}
        />
        {timing.direction !== "at" && (
          <div className="grid grid-cols-2 gap-2">
            <Input
              type="number"
              aria-label="Amount"
              min={0}
              step={1}
              placeholder="60"
              value={Number.isNaN(timing.amount) ? "" : timing.amount}
              readOnly={disabled}
              aria-invalid={isRefused}
              aria-describedby={isRefused ? noteId : undefined}
              onChange={({ target }) => onChange({ ...timing, amount: Number.parseFloat(target.value) })}
            />
            <LabelledSelect
              label="Unit"
              hideLabel
              value={timing.unit}
              items={UNITS}
              disabled={disabled}
              onValueChange={(unit) => onChange({ ...timing, unit })}
            />
          </div>
        )}
      </div>
      {isRefused && (
        <FieldNote id={noteId} isError>
          Up to 7 days before or after the event.
        </FieldNote>
      )}
    </div>
  )
}
