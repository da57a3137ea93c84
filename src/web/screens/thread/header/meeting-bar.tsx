import { detectMeetingPlatform } from "#contract/meeting-link/platforms.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { LiveBadge } from "#design-system/status/live-badge.tsx"
import { MeetingPlatformGlyph } from "#web/companion/details/meeting-platform-glyph.tsx"
import type { Stage } from "#web/companion/stage/call-stage-rules.ts"
import {
  type AgendaCta,
  canJoinFromBar,
  isAgendaCtaBusy,
  meetingScheduleLabel,
  meetingStageLabel,
  PRACTICE_CALL_LABEL,
} from "./meeting-bar-rules.ts"

export const StageBadge = ({ stage }: { readonly stage: Stage }) => {
  const label = meetingStageLabel[stage]
  if (stage === "live") return <LiveBadge>{label}</LiveBadge>
  return <Badge variant={stage === "upcoming" ? "informational" : "secondary"}>{label}</Badge>
}

const JoinLink = ({ link }: { readonly link: string }) => (
  <span className="flex items-center text-muted-foreground">
    <span aria-hidden>·</span>
    <Button asChild variant="ghost" size="sm" className="text-foreground">
      <a href={link} target="_blank" rel="noopener noreferrer">
        <MeetingPlatformGlyph platform={detectMeetingPlatform(link)} />
        Join call
      </a>
    </Button>
  </span>
)

const AgendaButton = ({ cta }: { readonly cta: AgendaCta }) => {
  const isBusy = isAgendaCtaBusy(cta)
  return (
    <Button
      size="sm"
      variant={cta.label === "Create agenda" ? "default" : "outline"}
      disabled={isBusy}
      aria-busy={isBusy}
      onClick={() => cta.onClick()}
    >
      {cta.label}
    </Button>
  )
}

export interface MeetingBarProps {
  readonly stage: Stage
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

/** What a thread's header says of its meeting. */
export const MeetingBar = (props: MeetingBarProps) => {
  const { agendaCta, desktopCaptureActive, meetingLink, notRecording, practice, stage } = props
  const divider = <span aria-hidden className="h-4 w-px shrink-0 bg-border @max-3xl/header:hidden" />
  if (practice) {
    return (
      <>
        {divider}
        <Badge variant="secondary">{PRACTICE_CALL_LABEL}</Badge>
      </>
    )
  }
  const schedule = meetingScheduleLabel(stage, props.scheduledStart, props.scheduledEnd)
  return (
    <>
      {divider}
      <StageBadge stage={stage} />
      {notRecording && <Badge variant="destructive">Not recording</Badge>}
      {schedule !== null && (
        <span title={schedule} className="truncate type-helper text-muted-foreground tabular-nums">
          {schedule}
        </span>
      )}
      {meetingLink !== null && canJoinFromBar(stage, meetingLink, desktopCaptureActive) && (
        <JoinLink link={meetingLink} />
      )}
      {agendaCta && <AgendaButton cta={agendaCta} />}
    </>
  )
}
