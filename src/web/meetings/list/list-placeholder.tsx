import { Card } from "#design-system/layout/card.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"

export const CALENDAR_LIST_SKELETON_ROWS = 3

/** How far the calendar has been read. */
export interface CalendarReadState {
  readonly isCalendarConnected: boolean
  readonly isLoading?: boolean | undefined
  /** The meetings, or whether a calendar is connected, couldn't be read. */
  readonly hasError?: boolean | undefined
  readonly onRetry?: (() => void) | undefined
}

/** Stands in for a list without rows. */
export const ListPlaceholder = ({ isCalendarConnected, isLoading, hasError, onRetry }: CalendarReadState) => {
  if (isLoading) {
    return (
      <Card aria-busy className="divide-y divide-border-subtle">
        {Array.from({ length: CALENDAR_LIST_SKELETON_ROWS }, (_, row) => (
          // The bars start where the titles do, after the date.
          <div key={row} className="flex h-14 flex-col justify-center gap-2 ps-18 pe-4 md:ps-22">
            <Skeleton className="h-3.5 w-1/2" />
            <Skeleton className="h-3 w-1/4" />
          </div>
        ))}
      </Card>
    )
  }
  if (hasError) {
    return (
      <FailureNotice className="min-h-14 bg-card ps-4 pe-3" onRetry={onRetry}>
        Couldn't load your calendar.
      </FailureNotice>
    )
  }
  return (
    <Card className="flex min-h-14 items-center px-4 py-2 type-helper text-muted-foreground">
      {isCalendarConnected ? "No meetings on your calendar." : "Connect your calendar to see upcoming meetings."}
    </Card>
  )
}
