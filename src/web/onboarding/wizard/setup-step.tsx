/*
 * Draws the wizard's last step as a stack of cards: the calendar, the company website and a note
 * on privacy. The calendar card is there only until a calendar is connected; what it shows is
 * worked out from the OAuth outcome and the current calendar facts. The website field is
 * controlled by the caller, which also validates and saves it, so this code only passes on typing
 * and submits.
 */
import { type ReactNode, useId } from "react"
import { Link } from "#design-system/controls/link.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { useFocusRecovery } from "#design-system/hooks/use-focus-recovery.ts"
import { Card } from "#design-system/layout/card.tsx"
import { SECURITY_PAGE_URL } from "#web/base/legal-urls.ts"
import type { useCalendarIntegration } from "#web/connectors/calendar/use-calendar-integration.ts"
import { OutlookApprovalGuidance } from "#web/connectors/calendar/outlook/outlook-approval-guidance.tsx"
import { type CalendarOAuthOutcome, connectCardView } from "./calendar-outcome.ts"
import { ConnectCalendarButtons } from "./connect-calendar-buttons.tsx"
import { StepHeading } from "../step-heading.tsx"

interface SetupCardProps {
  readonly icon: string
  /**
   * The privacy card has none and shows its text alone.
   */
  readonly title?: string
  /**
   * Goes into a paragraph, so it may hold only inline content.
   */
  readonly text: ReactNode
  readonly children?: ReactNode
}

const SetupCard = ({ children, icon, text, title }: SetupCardProps) => (
  <Card variant="flat" className="flex gap-4 p-4 md:p-6">
    <span className="grid size-8 shrink-0 place-items-center rounded bg-icon-plate text-muted-foreground">
      <Icon icon={icon} />
    </span>
    <div className="min-w-0 flex-1 self-center">
      {title && <h2 className="mb-1 type-title">{title}</h2>}
      <p className="type-helper text-pretty text-muted-foreground">{text}</p>
      {children && <div className="mt-4 flex flex-col gap-3">{children}</div>}
    </div>
  </Card>
)

/**
 * Lifts a phrase out of the muted text by colour; the browser's bold for strong is turned off.
 */
const Emphasis = ({ children }: { readonly children: string }) => (
  <strong className="font-normal text-foreground">{children}</strong>
)

interface Props {
  readonly calendar: ReturnType<typeof useCalendarIntegration>
  /**
   * Null when this visit isn't a return from the consent page or the calendar is still loading.
   */
  readonly oauthState: CalendarOAuthOutcome | null
  /** Runs in the click, before the page may leave for the consent page. */
  readonly onBeforeConnect: () => void
  readonly urlValue: string
  readonly onUrlChange: (value: string) => void
  /**
   * Pressing Enter in the field does what the Continue button does: it saves the website and then
   * completes the onboarding.
   */
  readonly onSubmitUrl: () => void
  /**
   * Concerns the typed text and goes to the field itself, while urlSaveError is about the request
   * and gets a note of its own below.
   */
  readonly urlValidationError: string | null
  readonly urlSaveError: string | null
}

export const SetupStep = ({
  calendar,
  oauthState,
  onBeforeConnect,
  onSubmitUrl,
  onUrlChange,
  urlSaveError,
  urlValidationError,
  urlValue,
}: Props) => {
  // Computed at each render from the current calendar, so a connection that appears later removes
  // the card without a reload.
  const view = connectCardView(oauthState, calendar)
  // Ties the save error to the input through aria-describedby, which is set only while the note
  // exists.
  const saveErrorId = useId()
  return (
    <div className="m-auto w-full max-w-[640px]">
      <StepHeading title="A couple of last things">This is how Orvo shows up prepared for every moment.</StepHeading>
      <div className="mt-8 flex flex-col gap-3 outline-none" {...useFocusRecovery()}>
        {view.kind !== "connected" && (
          <SetupCard
            icon="ph:calendar-blank"
            title="Let’s connect to your calendar"
            text={
              <>
                Now that you’ve seen how Orvo works, calendar access is what makes it real.{" "}
                <Emphasis>Connect your calendar so every call starts with you already prepared.</Emphasis>
              </>
            }
          >
            {view.kind === "guidance" && (
              <OutlookApprovalGuidance guidance={view.guidance} layout="card" dismiss={null} />
            )}
            {view.kind === "provider_error" && (
              <FieldNote isError>We couldn’t connect your calendar. Try again or skip this step.</FieldNote>
            )}
            <ConnectCalendarButtons calendar={calendar} onBeforeConnect={onBeforeConnect} />
          </SetupCard>
        )}
        <SetupCard
          icon="ph:globe"
          title="Share your company website"
          text="We’ll use this to kick off research and start building Orvo’s knowledge of your product."
        >
          <form
            noValidate
            className="flex flex-col gap-3"
            onSubmit={(event) => {
              // Without this the browser would submit the form itself and reload the page.
              // noValidate on the form leaves the judging to the wizard, since a type url input
              // would refuse yourcompany.com for its missing scheme.
              event.preventDefault()
              onSubmitUrl()
            }}
          >
            <TextField
              id="setup-website-url"
              label="Company website URL"
              hideLabel
              type="url"
              inputMode="url"
              placeholder="yourcompany.com"
              value={urlValue}
              error={urlValidationError}
              aria-describedby={urlSaveError === null ? undefined : saveErrorId}
              onChange={(event) => onUrlChange(event.target.value)}
            />
            {urlSaveError !== null && (
              <FieldNote isError id={saveErrorId}>
                {urlSaveError}
              </FieldNote>
            )}
          </form>
        </SetupCard>
        <SetupCard
          icon="ph:lock-simple"
          text={
            <>
              <Emphasis>Your data is private.</Emphasis> Orvo never trains on your conversations.{" "}
              <Link href={SECURITY_PAGE_URL} external>
                Learn more at our Kelvra Trust Center
              </Link>
            </>
          }
        />
      </div>
    </div>
  )
}
