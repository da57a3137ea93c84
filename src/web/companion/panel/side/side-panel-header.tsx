import { isMeetingPlatformLink } from "#contract/meeting-link/platforms.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import type { CaptureMode } from "#web/meetings/capture/capture-control-rules.ts"
import { formatMeetingDateTime } from "../../details/meeting-time-formats.ts"
import { PanelHeader } from "../panel-parts.tsx"
import { callSideLeaveLabel } from "./side-panel-rules.ts"

const LINK_BOX = "h-8 min-w-0 flex-1 truncate rounded border border-border-subtle px-3 type-helper leading-7.5"

const MeetingLinkBox = ({ link }: { readonly link: string }) =>
  isMeetingPlatformLink(link) ? (
    <a
      href={link}
      target="_blank"
      rel="noopener noreferrer"
      className={cn(LINK_BOX, "text-link transition-colors hover:bg-secondary-hover", FOCUS_RING)}
    >
      {link}
    </a>
  ) : (
    <span className={cn(LINK_BOX, "text-muted-foreground")}>{link}</span>
  )

interface Props {
  readonly title: string
  readonly date: string
  readonly meetingLink: string
  readonly mode: CaptureMode
  readonly hasEnded: boolean
  readonly canStop: boolean
  readonly onClose: () => void
  readonly onLeave: () => void
}

export const SidePanelHeader = ({ canStop, date, hasEnded, meetingLink, mode, onClose, onLeave, title }: Props) => {
  const showsLink = !hasEnded && meetingLink !== ""
  const canLeave = !hasEnded && canStop
  const leaveButton = (
    <Button
      variant="outline"
      disabled={hasEnded}
      aria-disabled={!canLeave}
      className="ml-auto px-3 aria-disabled:pointer-events-none aria-disabled:opacity-45"
      onClick={() => canLeave && onLeave()}
    >
      {callSideLeaveLabel(mode, hasEnded ? "ended" : "active")}
    </Button>
  )
  return (
    <PanelHeader title={title} closeLabel="Close meeting details" onClose={onClose}>
      <div className="flex items-center gap-2 type-helper text-muted-foreground">
        <Icon icon="ph:calendar-blank" />
        {formatMeetingDateTime(date)}
        {!showsLink && leaveButton}
      </div>
      {showsLink && (
        <div className="mt-3 flex items-center gap-2">
          <MeetingLinkBox link={meetingLink} />
          {leaveButton}
        </div>
      )}
    </PanelHeader>
  )
}
