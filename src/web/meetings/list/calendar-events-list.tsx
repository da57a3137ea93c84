import { type ReactNode, useRef } from "react"
import { Card } from "#design-system/layout/card.tsx"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { joinThresholdMinutes as configuredJoinThreshold } from "#web/base/runtime-configuration.ts"
import { defaultRowOf, isNextMeeting, shownDays } from "./calendar-list-rules.ts"
import { DateColumn } from "./date-column.tsx"
import { DefaultMeetingRow, type DefaultRowInputs } from "./default-meeting-row.tsx"
import { type CalendarReadState, ListPlaceholder } from "./list-placeholder.tsx"
import { useScrollMeetingIntoView } from "./use-scroll-meeting-into-view.ts"

export const CALENDAR_LIST_COLLAPSED_MAX_HEIGHT_PX = 260
export const CALENDAR_LIST_EXPANDED_MAX_HEIGHT_PX = 460

export interface CalendarListInputs extends CalendarReadState, DefaultRowInputs {
  readonly meetings: ReadonlyArray<CalendarMeeting>
  /** Draws each row in place of the default one, usually with `MeetingRow`. Null leaves the meeting out. */
  readonly renderRow?:
    | ((meeting: CalendarMeeting, place: { readonly isFirst: boolean; readonly now: Date }) => ReactNode)
    | undefined
  /** A meeting for which it gives something counts as being captured. */
  readonly renderCaptureIndicator?: ((meeting: CalendarMeeting) => ReactNode) | undefined
  readonly scrollToMeetingId?: string | null | undefined
}

interface Props extends CalendarListInputs {
  readonly expanded: boolean
  readonly scrollRegionId: string
  readonly now?: Date | undefined
  readonly joinThresholdMinutes?: number | undefined
}

type DrawRow = (meeting: CalendarMeeting) => { readonly content: ReactNode; readonly isNext?: boolean }

const rowDrawer = (props: Props, shown: ReadonlyArray<CalendarMeeting>, now: Date): DrawRow => {
  const {
    joinThresholdMinutes = configuredJoinThreshold(),
    renderCaptureIndicator,
    renderRow,
    resolveImminentCta,
  } = props
  if (renderRow) return (meeting) => ({ content: renderRow(meeting, { isFirst: meeting === shown[0], now }) })

  const indicators = new Map(shown.map((meeting) => [meeting, renderCaptureIndicator?.(meeting)]))
  const isCaptured = (meeting: CalendarMeeting) => Boolean(indicators.get(meeting))
  const over = new Set(shown.filter((meeting) => !isCaptured(meeting) && resolveImminentCta(meeting)?.isOver))
  return (meeting) => {
    const row = defaultRowOf(meeting, shown, { now, joinThresholdMinutes, isCaptured, isOver: (one) => over.has(one) })
    return {
      content: <DefaultMeetingRow {...props} row={row} now={now} captureIndicator={indicators.get(meeting)} />,
      isNext: isNextMeeting(row),
    }
  }
}

export const CalendarEventsList = (props: Props) => {
  const { expanded, meetings, scrollRegionId, scrollToMeetingId = null } = props
  const clock = useClock(props.now === undefined)
  const now = props.now ?? clock
  const region = useRef<HTMLDivElement>(null)
  useScrollMeetingIntoView(region, scrollToMeetingId)

  const groups = shownDays(meetings, now, expanded)
  const drawRow = rowDrawer(
    props,
    groups.flatMap((group) => group.meetings),
    now,
  )
  const days = groups
    .map(({ date, dayKey, meetings: ofDay }) => ({
      date,
      dayKey,
      rows: ofDay.map((meeting) => ({ id: meeting.id, ...drawRow(meeting) })).filter(({ content }) => content),
    }))
    .filter(({ rows }) => rows.length > 0)
  if (days.length === 0) return <ListPlaceholder {...props} isLoading={props.isLoading && groups.length === 0} />

  return (
    <Card className="overflow-hidden">
      <div
        ref={region}
        id={scrollRegionId}
        className="divide-y divide-border overflow-y-auto transition-[max-height] duration-underline ease-settle"
        style={{ maxHeight: expanded ? CALENDAR_LIST_EXPANDED_MAX_HEIGHT_PX : CALENDAR_LIST_COLLAPSED_MAX_HEIGHT_PX }}
      >
        {days.map(({ date, dayKey, rows }) => (
          <div key={dayKey} className="flex">
            <DateColumn date={date} />
            <ul className="grid min-w-0 flex-1 grid-cols-1 divide-y divide-border-subtle">
              {rows.map(({ content, id, isNext }) => (
                <li key={id} data-meeting-id={id} data-next-meeting={isNext || undefined} className="grid grid-cols-1">
                  {content}
                </li>
              ))}
            </ul>
          </div>
        ))}
      </div>
    </Card>
  )
}
