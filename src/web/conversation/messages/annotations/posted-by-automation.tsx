import { Link } from "@tanstack/react-router"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import type { PostedByWire } from "#web/api/threads/message.ts"
import { formatLocalDayTime } from "#web/automations/labels/day-time.ts"
import { useAutomationSummaries } from "#web/automations/summaries/use-automation-summaries.ts"
import { useMidnightClock } from "./use-midnight-clock.ts"

interface PostedByProps {
  readonly postedBy: PostedByWire
  /** Which screen shows the message. */
  readonly surface?: string | undefined
}

export const PostedByAutomationLine = ({ postedBy, surface, linked }: PostedByProps & { readonly linked: boolean }) => {
  const { automationId, nameAtPosting: name, postedAt } = postedBy
  const time = formatLocalDayTime(new Date(postedAt), useMidnightClock())
  return (
    <p
      role="note"
      aria-label={`Posted by your ${name} automation · ${time}`}
      data-automation-id={automationId}
      data-surface={surface}
      className="type-micro wrap-anywhere text-muted-foreground"
    >
      Posted by your{" "}
      {linked ? (
        <Link
          to="/automations/$automationId"
          params={{ automationId }}
          className={cn("rounded text-link underline underline-offset-2", FOCUS_RING)}
        >
          <bdi>{name}</bdi>
        </Link>
      ) : (
        <bdi>{name}</bdi>
      )}{" "}
      automation · {time}
    </p>
  )
}

/** Says which automation posted a reply, and links to it while it exists. */
export const PostedByAutomationAttribution = (props: PostedByProps) => {
  const { summaries } = useAutomationSummaries()
  const linked = summaries.some(({ automation }) => automation.id === props.postedBy.automationId)
  return <PostedByAutomationLine {...props} linked={linked} />
}
