import { Button } from "#design-system/controls/button.tsx"
import { useCallBotActions } from "#web/meetings/bots/use-call-bot-actions.ts"
import { LiveLabel } from "#web/meetings/list/live-label.tsx"
import { JoinCallLink } from "../../details/join-call-link.tsx"
import { PanelHeader } from "../panel-parts.tsx"
import { callTimeLabel, type CallTimes } from "./companion-rules.ts"

const RemoveBotButton = ({ sessionId }: { readonly sessionId: string }) => {
  const { leaveCall, pendingLeaveSessionIds } = useCallBotActions()
  const isLeaving = pendingLeaveSessionIds.has(sessionId)
  return (
    <Button
      variant="link"
      className="h-5 border-0 p-0 type-helper"
      disabled={isLeaving}
      onClick={() => void leaveCall(sessionId)}
    >
      {isLeaving ? "Removing…" : "Remove Orvo"}
    </Button>
  )
}

interface Props extends CallTimes {
  readonly title: string
  readonly meetingLink: string | null
  /** Null without a bot in the call. */
  readonly botSessionId: string | null
  readonly onClose: () => void
}

export const CallCompanionHeader = ({ botSessionId, meetingLink, onClose, title, ...times }: Props) => {
  const time = callTimeLabel(times)
  const parts = Object.entries({
    live: times.callState === "live" && <LiveLabel />,
    time: time !== null && <span className="tabular-nums">{time}</span>,
    link: meetingLink !== null && <JoinCallLink link={meetingLink} />,
    bot: botSessionId !== null && <RemoveBotButton sessionId={botSessionId} />,
  }).filter(([, part]) => part)
  return (
    <PanelHeader title={title} closeLabel="Close call companion" onClose={onClose}>
      {/* Every part has a dot before it; the dots that begin a line lie outside and are clipped. */}
      <div className="-mx-1 overflow-x-clip px-1">
        <div className="-ml-5 flex flex-wrap gap-y-1 type-helper text-muted-foreground">
          {parts.map(([name, part]) => (
            <div key={name} className="flex items-center">
              <span aria-hidden className="w-5 shrink-0 text-center">
                ·
              </span>
              {part}
            </div>
          ))}
        </div>
      </div>
    </PanelHeader>
  )
}
