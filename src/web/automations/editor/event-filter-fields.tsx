/*
 * Shows a field for each attribute of the chosen event type, to narrow down the events that count.
 * Boolean attributes get a select with three options, the others a menu in which several values
 * can be checked. A change goes through withFilterValue, which makes a new filter for the caller,
 * and nothing is stored here. Undefined stands for Any throughout and takes the attribute out of
 * the filter.
 */
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { DropdownMenuCheckboxItem, DropdownMenuItem } from "#design-system/menus/dropdown-menu.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import type { EventTypeAttribute } from "#web/api/automations/automation-event-type.ts"
import type { EventTypesRead } from "../client/use-event-types.ts"
import { InlineFailure } from "../load-states.tsx"
import {
  attributeLabel,
  attributeValueLabel,
  chosenValues,
  type EventFilter,
  type FilterValue,
  toggleFilterValue,
  withFilterValue,
} from "./event-filter.ts"
import { LabelledMenuField, LabelledSelect } from "./labelled-select.tsx"

/**
 * The select works with texts, so the booleans are spelled out here and turned back when one is
 * chosen.
 */
const BOOLEAN_ITEMS = [
  { value: "any", label: "Any" },
  { value: "true", label: "Yes" },
  { value: "false", label: "No" },
] as const

interface AttributeProps {
  readonly attribute: EventTypeAttribute
  readonly value: FilterValue | undefined
  readonly disabled: boolean
  readonly onChange: (value: FilterValue | undefined) => void
}

const FilterAttributeField = ({ attribute, value, disabled, onChange }: AttributeProps) => {
  const field = { label: attributeLabel(attribute), disabled }
  // Only a real boolean is shown as Yes or No. A stored text "true" would read as Any.
  if (attribute.kind === "boolean") {
    return (
      <LabelledSelect
        {...field}
        value={typeof value === "boolean" ? `${value}` : "any"}
        items={BOOLEAN_ITEMS}
        onValueChange={(choice) => onChange(choice === "any" ? undefined : choice === "true")}
      />
    )
  }
  // Stored values that the attribute doesn't offer are left out. If there are no others, the
  // joined label is empty and the field reads Any.
  const chosen = chosenValues(attribute, value)
  const labelOf = (option: string) => attributeValueLabel(attribute, option)
  return (
    <LabelledMenuField {...field} valueLabel={chosen.map(labelOf).join(", ") || "Any"}>
      <DropdownMenuItem onSelect={() => onChange(undefined)}>Any</DropdownMenuItem>
      {attribute.values.map((option) => (
        <DropdownMenuCheckboxItem
          key={option}
          checked={chosen.includes(option)}
          onCheckedChange={() => onChange(toggleFilterValue(attribute, value, option))}
        >
          {labelOf(option)}
        </DropdownMenuCheckboxItem>
      ))}
    </LabelledMenuField>
  )
}

interface Props {
  readonly events: EventTypesRead
  readonly eventType: string | undefined
  readonly filter: EventFilter
  readonly disabled: boolean
  readonly onChange: (filter: EventFilter) => void
}

export const EventFilterFields = ({ events, eventType, filter, disabled, onChange }: Props) => {
  // Undefined both when no event is chosen and when the chosen one isn't in the list, which the
  // next checks tell apart.
  const type = events.eventTypes.find((each) => each.eventType === eventType)
  if (!type) {
    if (eventType && events.isLoading) return <Spinner size="sm" label="Loading filters" />
    // A failure counts only while the list is empty. With events at hand, a type that is missing
    // from them gets the note below.
    if (eventType && events.failed && events.eventTypes.length === 0) {
      return <InlineFailure message="Couldn't load filters" onRetry={events.retry} />
    }
    return <FieldNote>Choose an event to see its filters.</FieldNote>
  }
  // A known event without attributes has nothing to choose, so not even the note is shown.
  if (type.attributes.length === 0) return null
  return (
    <div className="grid gap-4 sm:grid-cols-2">
      {type.attributes.map((attribute) => (
        <FilterAttributeField
          key={attribute.name}
          attribute={attribute}
          value={filter[attribute.name]}
          disabled={disabled}
          onChange={(value) => onChange(withFilterValue(filter, attribute.name, value))}
        />
      ))}
    </div>
  )
}
