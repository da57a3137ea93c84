/*
 * Lets the user choose the event for the trigger, or shows in its place why there is none to
 * choose. The states are checked in order: loading, failed without any events, no event available,
 * and last the select. When none is available, a button leads to the settings, and the events are
 * read again through retry once these close.
 */
import { type ReactNode, useEffect, useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { CONNECTORS_SECTION } from "#web/settings/section-ids.ts"
import { useSettingsModal } from "#web/settings/settings-modal-state.ts"
import type { EventTypesRead } from "../client/use-event-types.ts"
import { InlineFailure } from "../load-states.tsx"
import { LabelledSelect } from "./labelled-select.tsx"

/** A calendar that was connected in the settings makes events available, so they are read again afterwards. */
const ConnectCalendarButton = ({
  disabled,
  onReturn,
}: {
  readonly disabled: boolean
  readonly onReturn: () => void
}) => {
  const { openSettings, state } = useSettingsModal()
  // The settings are closed on the first render too, so the ref is needed to tell a return from
  // never having been there.
  const wasOpen = useRef(false)
  useEffect(() => {
    // Must come before the update, while the ref still has the previous state. Open and then
    // closed calls onReturn once. If only onReturn changes while the settings are closed, the
    // effect runs again but calls nothing.
    if (wasOpen.current && !state.open) onReturn()
    wasOpen.current = state.open
  }, [state.open, onReturn])
  return (
    <Button
      type="button"
      variant="secondary"
      size="sm"
      disabled={disabled}
      onClick={() => openSettings(CONNECTORS_SECTION)}
    >
      Connect calendar
    </Button>
  )
}

/**
 * Keeps the label and the height of the field while there is no control. The label is a plain
 * span, as it has nothing to point to.
 */
const WithoutSelect = ({ className, children }: { readonly className?: string; readonly children: ReactNode }) => (
  <div className={cn("flex flex-col gap-1.5", className)}>
    <span className="type-label text-foreground">Event</span>
    <div className="flex min-h-8 flex-col items-start justify-center gap-2">{children}</div>
  </div>
)

interface Props {
  readonly events: EventTypesRead
  readonly value: string | undefined
  readonly disabled: boolean
  readonly onChange: (eventType: string) => void
}

export const EventTypeField = ({ events, value, disabled, onChange }: Props) => {
  const { eventTypes, failed, isLoading, retry } = events
  if (isLoading) {
    return (
      <WithoutSelect>
        <Spinner size="sm" label="Loading events" />
      </WithoutSelect>
    )
  }
  // If a later read fails while events are at hand, the checks below go on with those.
  if (failed && eventTypes.length === 0) {
    return (
      <WithoutSelect>
        <InlineFailure message="Couldn't load events" onRetry={retry} />
      </WithoutSelect>
    )
  }
  // Holds for an empty list as well as for one in which each event is unavailable.
  if (!eventTypes.some(({ available }) => available)) {
    return (
      <WithoutSelect className="col-span-full">
        <FieldNote>No events available. Connect your calendar to run automations around your meetings.</FieldNote>
        <ConnectCalendarButton disabled={disabled} onReturn={retry} />
      </WithoutSelect>
    )
  }
  // Unavailable events stay in the list together with the text that explains why, as long as at
  // least one other is available.
  const items = eventTypes.map(({ available, description, eventType, unavailableCopy }) => ({
    value: eventType,
    label: description,
    unavailable: available ? undefined : unavailableCopy,
  }))
  return (
    <LabelledSelect
      label="Event"
      placeholder="Choose an event…"
      value={value}
      items={items}
      disabled={disabled}
      onValueChange={onChange}
    />
  )
}
