import { useEffect, useRef, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button, type ButtonVariant } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import type { ApprovalRequestAction } from "#web/api/actions/action-records.ts"
import type { ApprovalDecision, ConfirmationPreview } from "#web/api/actions/approval.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { IconTile } from "#web/library/artifacts/icon-tile.tsx"
import { CardRegion, FieldList } from "../card-parts.tsx"
import { useReportOnce } from "../use-report-once.ts"
import { approvalChoices, approvalHeadline, type ApprovalOutcome, approvalOutcomeLine } from "./approval-rules.ts"
import { RequestPreview } from "./request-preview.tsx"
import { revealHiddenCharacters } from "./reveal-hidden-characters.ts"

const RequestLogo = optionalOnDemand(async () => (await import("./request-logo.tsx")).RequestLogo)

/** Only the safest positive decision is filled. */
const VARIANTS: Readonly<Record<ApprovalDecision, ButtonVariant>> = {
  always_allow: "outline",
  allow_once: "default",
  skip: "ghost",
}

const ChangePreview = ({ preview }: { readonly preview: ConfirmationPreview | null }) =>
  preview ? (
    <section
      aria-label={preview.title}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- it scrolls, also by keyboard
      tabIndex={0}
      className={cn("max-h-72 space-y-2 overflow-y-auto rounded border border-border-subtle bg-muted p-3", FOCUS_RING)}
    >
      <p dir="auto" className="type-button leading-5">
        {revealHiddenCharacters(preview.title)}
      </p>
      <FieldList
        fields={preview.fields.map(({ label, value }) => ({
          label: revealHiddenCharacters(label),
          value: revealHiddenCharacters(value),
        }))}
      />
    </section>
  ) : (
    <p className="type-helper text-muted-foreground">This change can't be shown, so it can't be confirmed.</p>
  )

/** Reports the tool's name, never the phrase that describes the call. */
const reportPrompt = ({ connector, kind, nativeName }: ApprovalRequestAction, messageId?: string) =>
  kind === "native"
    ? getAnalytics().trackEvent("skill.write.confirmation_prompted", { messageId, tool: nativeName ?? "" })
    : getAnalytics().trackEvent("connector.approval.prompted", { messageId, connector, action: nativeName ?? "" })

export interface ApprovalRequestCardProps {
  readonly action: ApprovalRequestAction
  readonly messageId?: string | undefined
  /** Resolves once the decision is stored and `outcome` is set. Rejects after the host has shown the failure. */
  readonly onDecide?: ((decision: ApprovalDecision) => Promise<unknown>) | undefined
  readonly outcome?: ApprovalOutcome | undefined
  readonly waitingForTurn?: boolean | undefined
}

/** Asks whether the assistant may run a tool, and afterwards says in one line what came of it. */
export const ApprovalRequestCard = (props: ApprovalRequestCardProps) => {
  const { action, messageId, onDecide, outcome, waitingForTurn = false } = props
  const [inFlight, setInFlight] = useState<ApprovalDecision | null>(null)
  const headline = approvalHeadline(action)
  const line = approvalOutcomeLine(action, outcome)
  const isOpen = line === null
  useReportOnce("approval_request", isOpen ? messageId : null, () => reportPrompt(action, messageId))

  // The line replaces the button that had the focus. An outcome from elsewhere must not take the focus.
  const lineElement = useRef<HTMLParagraphElement>(null)
  const hasDecided = useRef(false)
  useEffect(() => {
    if (!isOpen && hasDecided.current) lineElement.current?.focus({ preventScroll: true })
  }, [isOpen])

  const decide = async (decision: ApprovalDecision) => {
    setInFlight(decision)
    hasDecided.current = true
    try {
      await onDecide?.(decision)
    } catch {
      hasDecided.current = false // The host has shown the failure, and the buttons come back for another try.
    }
    setInFlight(null)
  }

  return (
    <CardRegion label={headline} className="@container gap-2">
      <div className="flex gap-3">
        <IconTile>
          {action.kind === "native" ? (
            <Icon icon="ph:sparkle" />
          ) : (
            <RequestLogo connector={action.connector} provider={action.provider} />
          )}
        </IconTile>
        <p className="min-w-0 pt-1.5 type-button leading-5">{headline}</p>
      </div>
      {/* Under the headline, or from the card's edge where the buttons need the room. */}
      <div className="@sm:-mt-1.5 @sm:pl-11">
        {action.kind === "native" ? (
          <ChangePreview preview={action.preview} />
        ) : (
          <RequestPreview args={action.argumentsPreview} />
        )}
        {isOpen && (
          <div className="mt-3 flex flex-wrap gap-2">
            {approvalChoices(action).map(({ decision, label }, _, { length }) => (
              <Button
                key={decision}
                variant={length === 1 ? "outline" : VARIANTS[decision]}
                disabled={waitingForTurn || !onDecide || inFlight !== null}
                aria-busy={inFlight === decision}
                className="@max-sm:px-3"
                onClick={() => void decide(decision)}
              >
                {inFlight === decision && <Spinner size="sm" className="text-current" />}
                {label}
              </Button>
            ))}
          </div>
        )}
        {isOpen && waitingForTurn && (
          <p className="mt-2 type-helper text-muted-foreground">Waiting for {PRODUCT_NAME} to finish…</p>
        )}
        {/* Mounted while still empty: a live region announces only what changes in it. */}
        <p
          ref={lineElement}
          aria-live="polite"
          tabIndex={-1}
          className={cn("w-fit rounded type-helper text-muted-foreground", FOCUS_RING, !isOpen && "mt-3")}
        >
          {line}
        </p>
      </div>
    </CardRegion>
  )
}
