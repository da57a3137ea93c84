import { useEffect, useEffectEvent, useId, useState } from "react"
import { InitialsAvatar } from "#design-system/content/initials-avatar.tsx"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import type { JoinRequestRow as JoinRequest } from "#web/api/team/join-request.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { formatAskedAgo } from "../relative-time.ts"
import { type AnswerJoinRequest, type Decision, useJoinRequestReview } from "./use-join-request-review.ts"

export const UNKNOWN_REQUESTER_LABEL = "Unknown requester"
export const JOIN_REQUEST_REFUSED_MESSAGE = "Couldn't answer this request. Try again later."

const JoinRequestRow = ({ request, answer }: { readonly request: JoinRequest; readonly answer: AnswerJoinRequest }) => {
  const [state, setState] = useState<"idle" | "answering" | "answered" | "refused">("idle")
  const requester = request.requesterEmail ?? UNKNOWN_REQUESTER_LABEL
  const buttonFor = (decision: Decision) => ({
    disabled: state === "answering" || state === "answered",
    onClick: () => {
      setState("answering")
      void answer(request.id, decision, setState)
    },
  })

  return (
    <li className="flex flex-wrap items-center gap-2 py-2">
      <InitialsAvatar email={request.requesterEmail} size="sm" className="max-sm:hidden" />
      <div className="min-w-40 flex-1">
        <p className="type-button wrap-anywhere">{requester}</p>
        <FieldNote>Asked {formatAskedAgo(request.createdAt)}</FieldNote>
        {state === "refused" && <FieldNote isError>{JOIN_REQUEST_REFUSED_MESSAGE}</FieldNote>}
      </div>
      <div className="flex gap-2">
        <Button variant="outline" size="sm" aria-label={`Approve ${requester}`} {...buttonFor("approve")}>
          Approve
        </Button>
        <Button variant="secondary" size="sm" aria-label={`Decline ${requester}`} {...buttonFor("decline")}>
          Decline
        </Button>
      </div>
    </li>
  )
}

export const JoinRequestReview = ({ onApproved }: { readonly onApproved?: () => void }) => {
  const { answer, requests } = useJoinRequestReview(onApproved)
  const headingId = useId()
  const hasRequests = requests.length > 0

  const trackViewed = useEffectEvent(() =>
    getAnalytics().trackEvent("team_discovery.review_viewed", { pendingCount: requests.length }),
  )
  useEffect(() => {
    if (hasRequests) trackViewed()
  }, [hasRequests])

  if (!hasRequests) return null
  return (
    <section className="border-t border-border-subtle pt-5">
      <h3 id={headingId} className="type-title">
        Join requests
      </h3>
      <ul aria-labelledby={headingId} className="mt-1 divide-y divide-border-subtle">
        {requests.map((request) => (
          <JoinRequestRow key={request.id} request={request} answer={answer} />
        ))}
      </ul>
    </section>
  )
}
