import { detectMeetingPlatform } from "#contract/meeting-link/platforms.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { LiveBadge } from "#design-system/status/live-badge.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { MeetingPlatformGlyph } from "#web/companion/details/meeting-platform-glyph.tsx"
import { AGENDA, useOpensBeside } from "#web/library/cards/shown-beside.ts"
import type { Stage } from "#web/meetings/live/meeting-state.ts"
import {
  type AgendaCta,
  canJoinFromBar,
  isAgendaCtaBusy,
  meetingScheduleLabel,
  meetingStageLabel,
  PRACTICE_CALL_LABEL,
} from "./meeting-bar-rules.ts"

const StageBadge = ({ hasOrvoLeft, stage }: Pick<MeetingBarProps, "hasOrvoLeft" | "stage">) => {
  const label = stage === "ended" && hasOrvoLeft ? "Orvo left the call" : meetingStageLabel[stage]
  if (stage === "live") return <LiveBadge>{label}</LiveBadge>
  return <Badge variant={stage === "upcoming" ? "informational" : "secondary"}>{label}</Badge>
}

const JoinLink = ({ link }: { readonly link: string }) => (
  <span className="flex shrink-0 items-center text-muted-foreground">
    <span aria-hidden className="@max-[59rem]/header:hidden">
      ·
    </span>
    <Button asChild variant="ghost" size="sm" className="text-foreground @max-[59rem]/header:px-1">
      <a href={link} target="_blank" rel="noopener noreferrer">
        <MeetingPlatformGlyph platform={detectMeetingPlatform(link)} />
        Join call
      </a>
    </Button>
  </span>
)

const AgendaButton = ({ cta }: { readonly cta: AgendaCta }) => {
  const isBusy = isAgendaCtaBusy(cta)
  const opensAgenda = useOpensBeside(AGENDA)
  return (
    <Button
      size="sm"
      className="shrink-0"
      variant={cta.label === "Create agenda" ? "default" : "outline"}
      disabled={isBusy}
      aria-busy={isBusy}
      {...(cta.label === "View agenda" && opensAgenda)}
      onClick={() => cta.onClick()}
    >
      {cta.label}
    </Button>
  )
}

export interface MeetingBarProps {
  readonly stage: Stage
  /** The call isn't on the calendar, so it isn't known whether it has gone on without Orvo. */
  readonly hasOrvoLeft: boolean
  readonly scheduledStart: string | null
  readonly scheduledEnd: string | null
  /** The user has set the meeting to "Don't record". */
  readonly notRecording: boolean
  readonly meetingLink: string | null
  readonly agendaCta: AgendaCta | null
  /** This computer transcribes the meeting, or has paused. */
  readonly desktopCaptureActive: boolean
  readonly practice: boolean
}

/**
 * A row of its own under the title where the header is narrow, else more items of the title's row. The line above it goes
 * on from that of a panel beside the thread.
 */
const BAR =
  "contents @max-[59rem]/header:order-last @max-[59rem]/header:flex @max-[59rem]/header:min-w-0 @max-[59rem]/header:basis-full @max-[59rem]/header:flex-wrap @max-[59rem]/header:items-center @max-[59rem]/header:gap-2 @max-[59rem]/header:py-2 @max-[59rem]/header:before:absolute @max-[59rem]/header:before:inset-x-0 @max-[59rem]/header:before:top-14 @max-[59rem]/header:before:-mt-px @max-[59rem]/header:before:border-t @max-[59rem]/header:before:border-border-subtle"

/** What a thread's header says of its meeting. */
export const MeetingBar = (props: MeetingBarProps) => {
  const { agendaCta, desktopCaptureActive, meetingLink, notRecording, practice, stage } = props
  const divider = <span aria-hidden className="h-4 w-px shrink-0 bg-border @max-[59rem]/header:hidden" />
  if (practice) {
    return (
      <>
        {divider}
        <Badge variant="secondary" className="shrink-0">
          {PRACTICE_CALL_LABEL}
        </Badge>
      </>
    )
  }
  const schedule = meetingScheduleLabel(stage, props.scheduledStart, props.scheduledEnd)
  // A phone has room for one of the two, and a date says by itself that the meeting is still to come.
  const isDateEnough = stage === "upcoming" && schedule !== null
  return (
    <div className={BAR}>
      {divider}
      <span className={cn("flex shrink-0", isDateEnough && "@max-md/header:hidden")}>
        <StageBadge stage={stage} hasOrvoLeft={props.hasOrvoLeft} />
      </span>
      {notRecording && (
        <Badge variant="destructive" className="shrink-0">
          Not recording
        </Badge>
      )}
      {schedule !== null && (
        <span
          title={schedule}
          className={cn(
            "max-w-full shrink-0 truncate type-helper text-muted-foreground tabular-nums",
            !isDateEnough && "max-md:hidden",
          )}
        >
          {schedule}
        </span>
      )}
      {meetingLink !== null && canJoinFromBar(stage, meetingLink, desktopCaptureActive) && (
        <JoinLink link={meetingLink} />
      )}
      {agendaCta && <AgendaButton cta={agendaCta} />}
    </div>
  )
}
