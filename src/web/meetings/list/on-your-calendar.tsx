import { type ReactNode, useId, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { useFocusRecovery } from "#design-system/hooks/use-focus-recovery.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { groupMeetingsByDay } from "../calendar/meeting-times.ts"
import { CalendarEventsList, type CalendarListInputs } from "./calendar-events-list.tsx"

export const ON_YOUR_CALENDAR_SCROLL_ID = "on-your-calendar-events"

export interface OnYourCalendarProps extends CalendarListInputs {
  readonly titleAccessory?: ReactNode
  readonly actions?: ReactNode
}

/** One day of meetings, and the whole week on request. */
export const OnYourCalendar = ({ titleAccessory, actions, ...list }: OnYourCalendarProps) => {
  const headingId = useId()
  const [expanded, setExpanded] = useState(false)
  // Most calendars reach past one day. Without the room for its button, the actions would move when the meetings come.
  const awaitsButton = list.isLoading && list.meetings.length === 0
  return (
    <section aria-labelledby={headingId} className="flex flex-col gap-3">
      <div className="flex min-h-8 items-center gap-2">
        <h2 id={headingId} className="type-section">
          On your calendar
        </h2>
        {titleAccessory}
        {/* As in a thread's header, a button without enough room shows only its icon. */}
        <div className={cn("@container/header flex min-w-0 flex-1 justify-end", awaitsButton && "me-10")}>
          {actions}
        </div>
        {groupMeetingsByDay(list.meetings).length > 1 && (
          <Button
            variant="ghost"
            size="icon"
            aria-expanded={expanded}
            aria-controls={ON_YOUR_CALENDAR_SCROLL_ID}
            aria-label={expanded ? "Show fewer events" : "Show more events"}
            onClick={() => setExpanded(!expanded)}
          >
            <Icon
              icon="ph:caret-down"
              className={cn("text-muted-foreground transition-transform", expanded && "rotate-180")}
            />
          </Button>
        )}
      </div>
      {/* "Try again" and the rows replace one another. */}
      <div className="outline-hidden" {...useFocusRecovery()}>
        <CalendarEventsList {...list} expanded={expanded} scrollRegionId={ON_YOUR_CALENDAR_SCROLL_ID} />
      </div>
    </section>
  )
}
