import { Fragment } from "react"
import { LiveDot } from "#design-system/status/live-dot.tsx"
import { JoinCallLink } from "../../details/join-call-link.tsx"
import { PanelHeader } from "../panel-parts.tsx"
import { callTimeLabel, type CallTimes } from "./companion-rules.ts"

interface Props extends CallTimes {
  readonly title: string
  readonly meetingLink: string | null
  readonly onClose: () => void
}

export const CallCompanionHeader = ({ meetingLink, onClose, title, ...times }: Props) => {
  const time = callTimeLabel(times)
  const parts = Object.entries({
    live: times.callState === "live" && (
      <span className="flex items-center gap-2 type-compact-button text-foreground">
        <LiveDot />
        Live
      </span>
    ),
    time: time !== null && <span className="tabular-nums">{time}</span>,
    link: meetingLink !== null && <JoinCallLink link={meetingLink} />,
  }).filter(([, part]) => part)
  return (
    <PanelHeader title={title} closeLabel="Close call companion" onClose={onClose}>
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1 type-helper text-muted-foreground">
        {parts.map(([name, part], place) => (
          <Fragment key={name}>
            {place > 0 && <span aria-hidden>·</span>}
            {part}
          </Fragment>
        ))}
      </div>
    </PanelHeader>
  )
}
