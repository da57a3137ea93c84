/*
 * Renders the notice shown when an organisation's IT approval stands between the user and Outlook
 * Calendar, with a button that reports that the user has asked for it. The guidance passed in
 * picks the heading and whether the button is offered, while the outcome of a click is local state
 * from useMicrosoftApproval and picks the helper text. The exported component wraps the inner one
 * only to key it by attempt, so that this local state is dropped when another attempt comes in.
 */
import { Button } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { formatRequestDate } from "../../approval/approval-rules.ts"
import {
  type ApprovalGuidance,
  OUTLOOK_APPROVAL_BLOCKED_TEXT,
  OUTLOOK_APPROVAL_REQUESTED_TEXT,
  OUTLOOK_APPROVAL_REQUIRED_TEXT,
} from "./outlook-guidance.ts"
import { type ApprovalRequestOutcome, useMicrosoftApproval } from "./use-microsoft-approval.ts"

/**
 * While a request is being sent there is no text, only a disabled button. The Record type makes
 * the compiler ask for an entry here when ApprovalRequestOutcome gains a member.
 */
const OUTCOME_TEXTS: Readonly<Record<ApprovalRequestOutcome, string | null>> = {
  sending: null,
  recorded: OUTLOOK_APPROVAL_REQUESTED_TEXT,
  attempt_expired: "This attempt expired — connect again to send a new request.",
  failed: "We couldn't record your request. Please try again.",
}

/**
 * Its keys are the allowed values of the `layout` prop, so a new layout is added here alone. `as
 * const` keeps the variants and sizes as literals, which Button's props can then be checked
 * against.
 */
const LAYOUTS = {
  page: {
    role: "alert",
    block: "max-w-md items-center gap-3 text-center",
    heading: "type-section",
    button: { variant: "default", size: "default" },
  },
  // The page around a card has a main action of its own.
  card: {
    role: "status",
    block: "items-start gap-2",
    heading: "type-button",
    button: { variant: "outline", size: "sm" },
  },
} as const

interface Props {
  readonly guidance: ApprovalGuidance
  readonly layout: keyof typeof LAYOUTS
  readonly dismiss: { readonly label: string; readonly onSelect: () => void } | null
}

const Guidance = ({ guidance, layout, dismiss }: Props) => {
  const { approvalRequestOutcome: outcome, markApprovalRequested } = useMicrosoftApproval()
  const { block, button, heading, role } = LAYOUTS[layout]
  const isWaiting = guidance.kind === "waiting"
  // A wait reported by the guidance wins over the local outcome. With neither, `outcome &&` passes
  // the null on and no paragraph is rendered.
  const body = isWaiting ? OUTLOOK_APPROVAL_REQUESTED_TEXT : outcome && OUTCOME_TEXTS[outcome]
  // False unless the guidance is a wait. A missing or unreadable date gives no line either, so the
  // wait can be shown without knowing when it began.
  const date = isWaiting && formatRequestDate(guidance.requestedAt)
  // Before a click, while sending and after a failure the button stays; a recorded request or an
  // expired attempt removes it. The check on the kind also lets the click handler read
  // attemptState, which the other kinds don't have.
  const canReport = guidance.kind === "request_approval" && outcome !== "recorded" && outcome !== "attempt_expired"

  return (
    <div role={role} className={cn("flex flex-col", block)}>
      <p className={cn(heading, "text-balance text-foreground")}>
        {guidance.kind === "blocked" ? OUTLOOK_APPROVAL_BLOCKED_TEXT : OUTLOOK_APPROVAL_REQUIRED_TEXT}
      </p>
      {body && <p className="type-helper text-pretty text-muted-foreground">{body}</p>}
      {date && <p className="type-micro text-muted-foreground">Requested {date}</p>}
      {(canReport || dismiss) && (
        <div className="mt-1 flex flex-wrap justify-center gap-2">
          {canReport && (
            <Button
              {...button}
              disabled={outcome === "sending"}
              onClick={() => void markApprovalRequested(guidance.attemptState)}
            >
              I sent a request to IT
            </Button>
          )}
          {dismiss && (
            <Button size={button.size} variant="secondary" onClick={() => dismiss.onSelect()}>
              {dismiss.label}
            </Button>
          )}
        </div>
      )}
    </div>
  )
}

/** Tells the user that their IT team has to approve Outlook Calendar, and takes their word that they have asked. */
export const OutlookApprovalGuidance = (props: Props) => (
  // The outcome of a request belongs to its attempt.
  <Guidance key={props.guidance.kind === "request_approval" ? props.guidance.attemptState : ""} {...props} />
)
