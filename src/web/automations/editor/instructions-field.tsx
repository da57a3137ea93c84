import { useId } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Textarea } from "#design-system/fields/textarea.tsx"
import { AUTOMATION_INSTRUCTIONS_MAX } from "#web/api/automations/automation.ts"
import { formatCount } from "../labels/automation-labels.ts"

export const INSTRUCTIONS_COUNTER_FROM = 3500

const LIMIT = formatCount(AUTOMATION_INSTRUCTIONS_MAX)

interface Props {
  readonly value: string
  readonly isRefused: boolean
  readonly readOnly: boolean
  readonly onChange: (value: string) => void
}

export const InstructionsField = ({ value, isRefused, readOnly, onChange }: Props) => {
  const id = useId()
  const isInvalid = isRefused || value.length > AUTOMATION_INSTRUCTIONS_MAX
  const hasNote = isInvalid || value.length >= INSTRUCTIONS_COUNTER_FROM
  return (
    <div className="flex flex-col gap-1.5">
      <label htmlFor={id} className="type-label text-foreground">
        Instructions
      </label>
      <Textarea
        id={id}
        rows={4}
        dir="auto"
        className="field-sizing-content min-h-28.5 resize-none"
        placeholder={`What should ${PRODUCT_NAME} do each time?`}
        value={value}
        readOnly={readOnly}
        aria-invalid={isInvalid}
        aria-describedby={hasNote ? `${id}-note` : undefined}
        onChange={({ target }) => onChange(target.value)}
      />
      {hasNote && (
        <FieldNote id={`${id}-note`} isError={isInvalid} className="tabular-nums">
          {isInvalid ? `Instructions can be at most ${LIMIT} characters.` : `${formatCount(value.length)} / ${LIMIT}`}
        </FieldNote>
      )}
    </div>
  )
}
