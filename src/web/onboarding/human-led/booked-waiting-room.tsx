import { RegistryContext, useAtomMount } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use, useEffect, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { OnboardingBookingWire } from "#web/api/onboarding/booking.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { bookingDayLabel, bookingTimeLabel, timeZoneName } from "./booking-times.ts"
import { notifyOnboardingStarting } from "./browser-notices.ts"
import { InstallerOffer } from "./installer-offer.tsx"
import { useInstallerPlatform } from "./installer-platform.ts"

const hasCelebratedAtom = Atom.keepAlive(Atom.make(false))

/** True only the first time that the waiting room is shown. */
const useCelebration = (): boolean => {
  const registry = use(RegistryContext)
  useAtomMount(hasCelebratedAtom)
  const [isFirst] = useState(() => !registry.get(hasCelebratedAtom))
  useEffect(() => registry.set(hasCelebratedAtom, true), [registry])
  return isFirst
}

/** A spring that overshoots by a quarter and comes to rest. */
const SPRING = "linear(0,0.32,0.85,1.19,1.25,1.13,1,0.94,0.94,0.98,1.01,1.02,1.01,1)"

const Celebration = () => {
  const isFirst = useCelebration()
  const rising = isFirst && "entrance [--entrance-offset:8px] [--entrance-time:0.3s]"
  return (
    <div className="flex flex-col items-center text-center">
      <Icon
        icon="ph:confetti"
        width={40}
        className={cn(
          "text-primary",
          isFirst &&
            "entrance [--entrance-offset:0px] [--entrance-scale:0.3] [--entrance-time:0.55s] [--entrance-turn:-20deg]",
        )}
        style={{ animationTimingFunction: SPRING }}
      />
      <h1 className={cn("mt-4 type-greeting", rising)} style={{ animationDelay: "0.1s" }}>
        You’re booked
      </h1>
      <p className={cn("mt-2 type-body text-muted-foreground", rising)} style={{ animationDelay: "0.2s" }}>
        We’re excited to see you.
      </p>
    </div>
  )
}

const AGENDA = [
  ["ph:check-circle", `Make sure ${PRODUCT_NAME} is set up and ready for your calls`],
  ["ph:plugs-connected", "Connect the sources you sell with"],
  ["ph:chats-circle", "Answer whatever you want to ask"],
] as const

const SessionAgenda = () => (
  <section>
    <h2 className="type-button">What we’ll do together</h2>
    <ul className="mt-3 flex flex-col gap-3 type-helper text-muted-foreground">
      {AGENDA.map(([icon, item]) => (
        <li key={icon} className="flex gap-2">
          <Icon icon={icon} className="mt-0.5" />
          {item}
        </li>
      ))}
    </ul>
  </section>
)

const ANNOUNCEMENTS = {
  upcoming: null,
  joinable: "Your onboarding is starting — open the link in your calendar invite.",
  over: "Your session time has passed.",
}

interface Props {
  readonly booking: OnboardingBookingWire
  /** The backend's time. */
  readonly now: number
  readonly phase: keyof typeof ANNOUNCEMENTS
  readonly email: string
  readonly savingWeb: boolean
  readonly onAbandon: () => void
  readonly onUseWeb: () => void
}

export const BookedWaitingRoom = ({ booking, email, now, onAbandon, onUseWeb, phase, savingWeb }: Props) => {
  const os = useInstallerPlatform()
  const start = new Date(booking.startsAt)
  const isStarting = phase === "joinable"
  useEffect(() => {
    if (!isStarting) return
    getAnalytics().trackEvent("human_led_onboarding.join_window.opened")
    notifyOnboardingStarting()
  }, [isStarting])

  return (
    <Card className="flex w-full max-w-[560px] flex-col gap-5 p-6">
      <Celebration />
      <div className="flex flex-col gap-2 border-y border-border-subtle py-5 text-center">
        <p className="type-title font-medium text-balance">
          {bookingDayLabel(start, new Date(now))} at {bookingTimeLabel(start)}&nbsp;· 30 minutes on Zoom
        </p>
        <p className="type-helper text-muted-foreground">{timeZoneName(start)}</p>
        <p className="mt-2 type-helper text-balance wrap-anywhere text-muted-foreground">
          A calendar invite is on its way to {email || "your email"}.
        </p>
        <p className="type-helper text-balance text-muted-foreground">
          <Icon icon="ph:envelope-simple" className="mr-2 inline align-[-0.15em]" />
          You’ll join from the Zoom link in your calendar invite.
        </p>
        <p aria-live="polite" className="type-button text-balance empty:hidden">
          {ANNOUNCEMENTS[phase]}
        </p>
      </div>
      <SessionAgenda />
      <Button variant="secondary" className="self-center" disabled={savingWeb} onClick={onAbandon}>
        Cancel and rebook
        <span className="sr-only"> (opens the scheduler in a new tab)</span>
      </Button>
      {os && (
        <div className="border-t border-border-subtle pt-5">
          <InstallerOffer os={os} savingWeb={savingWeb} onUseWeb={onUseWeb} />
        </div>
      )}
    </Card>
  )
}
