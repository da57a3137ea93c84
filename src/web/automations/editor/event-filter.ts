/*
 * Turns a stored filter into what the editor can show, and works out its next value after a
 * choice. sanitizeFilter narrows it to scalars and lists of one type. chosenValues reads such a
 * value as texts for the menu, and toggleFilterValue turns the texts back into a value to store.
 * Changes make new filters and leave the given one as it is.
 */
import { Equal, Predicate, Record, Schema, String as Strings } from "effect"
import type { EventTypeAttribute } from "#web/api/automations/automation-event-type.ts"

const Scalar = Schema.Union([Schema.Boolean, Schema.Finite, Schema.String])
type Scalar = typeof Scalar.Type
export const EventFilter = Schema.Record(Schema.String, Schema.Union([Scalar, Schema.Array(Scalar)]))
export type EventFilter = typeof EventFilter.Type
export type FilterValue = EventFilter[string]

const isScalar = (value: unknown): value is Scalar => ["boolean", "number", "string"].includes(typeof value)

const sanitizeValue = (value: unknown): FilterValue | undefined => {
  if (isScalar(value)) return value
  if (!Array.isArray(value) || !isScalar(value[0])) return undefined
  // The first element sets the type for the list: [1, "a", 2] becomes [1, 2]. An empty list has no
  // first element and was dropped above.
  return value.filter((element) => typeof element === typeof value[0])
}

/** The contract allows any JSON as a filter; this keeps what the editor can show. */
export const sanitizeFilter = (filter: unknown): EventFilter =>
  Object.fromEntries(
    Object.entries(Predicate.isObject(filter) ? filter : {}).flatMap(([name, value]) => {
      const kept = sanitizeValue(value)
      return kept === undefined ? [] : [[name, kept]]
    }),
  )

export const areFiltersEqual = (one: EventFilter, other: EventFilter): boolean => Equal.equals(one, other)

export const withFilterValue = (filter: EventFilter, name: string, value: FilterValue | undefined): EventFilter =>
  value === undefined ? Record.remove(filter, name) : { ...filter, [name]: value }

/**
 * Makes a label from an identifier: "meetingType" and "meeting_type" both become "Meeting type".
 */
const readable = (name: string): string =>
  Strings.capitalize(
    name
      .replace(/([a-z\d])([A-Z])/g, "$1 $2")
      .replace(/[_-]+/g, " ")
      .trim()
      .toLowerCase(),
  )

export const attributeLabel = ({ label, name }: EventTypeAttribute): string => label.trim() || readable(name)

export const attributeValueLabel = ({ valueLabels }: EventTypeAttribute, value: string): string =>
  valueLabels[value]?.trim() || readable(value)

/** In the attribute's order, and as texts also where the filter holds numbers. */
export const chosenValues = (
  { values }: EventTypeAttribute,
  stored: FilterValue | undefined,
): ReadonlyArray<string> => {
  // Flattening treats a single value and a list alike, so 30 and [30] both give the text "30".
  const held = new Set(stored === undefined ? [] : [stored].flat().map(String))
  return values.filter((value) => held.has(value))
}

/** Undefined when no value is left, a single value by itself, several as a list. */
export const toggleFilterValue = (
  attribute: EventTypeAttribute,
  stored: FilterValue | undefined,
  toggled: string,
): FilterValue | undefined => {
  const chosen = chosenValues(attribute, stored)
  // Keeps a value if it was either chosen or toggled, but not both. With "a" and "b" chosen,
  // toggling "b" leaves "a", and toggling "c" gives all three.
  const texts = attribute.values.filter((value) => chosen.includes(value) !== (value === toggled))
  const values = attribute.kind === "number" ? texts.map(Number).filter(Number.isFinite) : texts
  return values.length > 1 ? values : values[0]
}
