import { isMeetingPlatformLink } from "#contract/meeting-link/platforms.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Popover, PopoverContent, PopoverTrigger } from "#design-system/menus/popover.tsx"
import type { CalendarParticipant } from "#web/api/calendar/calendar-meeting.ts"
import { calendarAttendeesToParticipants } from "../details/attendees.ts"
import { JoinCallLink } from "../details/join-call-link.tsx"
import { MeetingDetailsSection } from "../details/meeting-details-section.tsx"
import { agendaWhenLine } from "./agenda-times.ts"

export interface MeetingDetailsPopoverProps {
  readonly scheduledStart: string | null
  readonly scheduledEnd: string | null
  readonly meetingLink: string | null
  readonly attendees: ReadonlyArray<CalendarParticipant>
  readonly currentUserEmail: string | null
  readonly currentUserName: string | null
}

export const MeetingDetailsPopover = (props: MeetingDetailsPopoverProps) => {
  const { attendees, currentUserEmail, currentUserName, meetingLink, scheduledEnd, scheduledStart } = props
  const participants = calendarAttendeesToParticipants(attendees)
  const when = agendaWhenLine(scheduledStart, scheduledEnd)
  if (when === null && participants.length === 0) return null
  return (
    <Popover>
      <PopoverTrigger asChild>
        <Button
          variant="secondary"
          size="sm"
          className="max-w-full gap-3 self-start rounded-full type-compact tabular-nums"
        >
          {when !== null && (
            <span className="flex min-w-0 items-center gap-1.5">
              <Icon icon="ph:calendar-blank" width={14} />
              <span className="truncate">{when}</span>
            </span>
          )}
          <span className="flex items-center gap-1.5">
            <Icon icon="ph:users" width={14} aria-label="Attendees" />
            {participants.length}
          </span>
        </Button>
      </PopoverTrigger>
      <PopoverContent
        aria-label="Meeting details"
        align="start"
        className="flex max-h-(--radix-popover-content-available-height) w-80 max-w-[calc(100vw-1rem)] flex-col gap-3 overflow-y-auto p-4"
      >
        <MeetingDetailsSection
          participants={participants}
          currentUserEmail={currentUserEmail}
          currentUserName={currentUserName}
        />
        {meetingLink !== null && isMeetingPlatformLink(meetingLink) && (
          <div className="flex border-t border-border-subtle pt-3">
            <JoinCallLink link={meetingLink} />
          </div>
        )}
      </PopoverContent>
    </Popover>
  )
}
