import { useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Link } from "#design-system/controls/link.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { timeZoneName } from "./booking-times.ts"
import { ManualTimeForm } from "./manual-time-form.tsx"
import { SchedulerFrame } from "./scheduler-frame.tsx"
import { type BookingIdentity, SCHEDULER_URL } from "./scheduler-settings.ts"
import type { NewBooking } from "./use-booking-save.ts"

interface AboutProps {
  readonly identity: BookingIdentity
  readonly missedPreviousSession: boolean
  readonly unreleasedCancelUrl: string
}

const AboutTheCall = ({ identity, missedPreviousSession, unreleasedCancelUrl }: AboutProps) => {
  const fullName = `${identity.firstName} ${identity.lastName}`.trim()
  const bookedAs = [fullName, identity.email].filter(Boolean).join(", ")
  const facts = [
    ["ph:clock", "30 minutes"],
    ["ph:video-camera", "Zoom, link sent by email"],
    ["ph:globe-hemisphere-west", timeZoneName() ?? "Your local time"],
  ] as const
  return (
    <div className="flex flex-col gap-6 p-6">
      <div className="flex flex-col gap-3 type-helper text-pretty text-muted-foreground">
        <h1 className="type-greeting text-balance text-foreground">
          {missedPreviousSession ? "Let’s find another time" : "Pick a time"}
        </h1>
        {unreleasedCancelUrl && (
          <p>
            Your previous time is still held —{" "}
            <Link href={unreleasedCancelUrl} external>
              cancel it here
            </Link>{" "}
            so someone else can use it.
          </p>
        )}
        {missedPreviousSession && <p>Looks like your session slipped by — no worries, it happens.</p>}
        <p>Thirty minutes on Zoom. We’ll get {PRODUCT_NAME} set up with you.</p>
        {bookedAs && <p className="wrap-anywhere">Booking as {bookedAs}</p>}
      </div>
      <div className="border-t border-border-subtle pt-6">
        <p className="flex items-center gap-2 type-button">
          <OrvoLogo />
          30 minutes with an expert
        </p>
        <ul className="mt-4 flex flex-col gap-3 type-helper text-muted-foreground">
          {facts.map(([icon, fact]) => (
            <li key={icon} className="flex items-center gap-2">
              <Icon icon={icon} />
              {fact}
            </li>
          ))}
        </ul>
      </div>
    </div>
  )
}

interface Props extends AboutProps {
  /** A booking is being saved. */
  readonly recording: boolean
  readonly onBooked: (booking: NewBooking) => void
}

/** The scheduling service's calendar, and a way to enter by hand what it has booked. */
export const SchedulerEmbed = ({ onBooked, recording, ...about }: Props) => {
  const [manualForm, setManualForm] = useState<{ readonly takesFocus: boolean } | null>(null)
  const [hasLoadError, setLoadError] = useState(false)
  const openManualForm = () => setManualForm({ takesFocus: true })

  // After a failed save the embedded page still says that the call is booked, so it is loaded again.
  const [load, setLoad] = useState({ count: 0, recording })
  if (load.recording !== recording) {
    setLoad({ count: recording ? load.count : load.count + 1, recording })
    if (!recording) setLoadError(false)
  }

  return (
    <Card variant="flat" className="grid w-full max-w-[1040px] overflow-hidden lg:grid-cols-[320px_minmax(0,1fr)]">
      <AboutTheCall {...about} />
      <div className="flex min-w-0 flex-col border-border-subtle max-lg:border-t lg:border-l">
        <h2 className="sr-only">Select a date and time</h2>
        {recording && (
          <div className="grid min-h-[38rem] place-items-center">
            <Spinner size="lg" label="Confirming your time" />
          </div>
        )}
        {hasLoadError && (
          <p role="alert" className="p-6 type-helper">
            The scheduler couldn’t load.{" "}
            <Link href={SCHEDULER_URL} external>
              Open the booking page directly
            </Link>
            , then confirm your time below.
          </p>
        )}
        <SchedulerFrame
          key={load.count}
          identity={about.identity}
          hidden={recording || hasLoadError}
          onBooked={(startsAt, joinUrl) => onBooked({ startsAt, joinUrl, source: "scheduler" })}
          onUnreadable={openManualForm}
          onLoadError={() => {
            setLoadError(true)
            setManualForm({ takesFocus: false }) // The notice above it is to be read first.
          }}
        />
        <div className="border-t border-border-subtle px-6 py-4">
          {manualForm ? (
            <ManualTimeForm
              takesFocus={manualForm.takesFocus}
              recording={recording}
              onConfirm={(startsAt) => onBooked({ startsAt, joinUrl: "", source: "manual" })}
            />
          ) : (
            <Button variant="link" size="sm" className="px-0" onClick={openManualForm}>
              Booked, but this page didn’t notice?
            </Button>
          )}
        </div>
      </div>
    </Card>
  )
}
