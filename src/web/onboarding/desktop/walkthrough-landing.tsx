import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { onFirstClick } from "#design-system/controls/on-first-click.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { EnterInTurn } from "./enter-in-turn.tsx"
import { OnboardingPage } from "./onboarding-page.tsx"

const SAMPLE_MEETINGS = [
  { title: "Pellowby: renewal terms", time: "11:00 – 11:45 AM" },
  { title: "Quennby: first call", time: "2:30 – 3:00 PM" },
]

export const todayParts = (today = new Date()) => {
  const part = (options: Intl.DateTimeFormatOptions) => new Intl.DateTimeFormat("en-US", options).format(today)
  return { weekday: part({ weekday: "short" }), day: part({ day: "numeric" }), month: part({ month: "short" }) }
}

const DateBlock = () => {
  const { day, month, weekday } = todayParts()
  return (
    <p className="w-12 shrink-0 text-center">
      <span className="block type-micro text-muted-foreground">{weekday}</span>
      <span className="block type-greeting tabular-nums">{day}</span>
      <span className="block type-micro text-muted-foreground">{month}</span>
    </p>
  )
}

const PracticeRow = ({ onOpen }: { readonly onOpen: () => void }) => (
  <li className="flex flex-wrap items-center gap-4 rounded border border-control-border bg-secondary-hover p-4">
    <div className="min-w-0 flex-1 basis-56">
      <Badge variant="secondary">Practice call</Badge>
      <p className="mt-2 type-button">Let's do a quick run-through</p>
      <p className="mt-1 type-helper text-pretty text-muted-foreground">
        See me transcribe and take notes in real time.
      </p>
    </div>
    {/* On Windows it appears under the pointer that has just pressed "Continue", perhaps with a double click. */}
    <Button onClick={onFirstClick(onOpen)}>Open Orvo</Button>
  </li>
)

/** Fixed sample meetings that stand for the user's own calendar. They can't be clicked. */
const SampleMeetings = () =>
  SAMPLE_MEETINGS.map(({ time, title }, index) => (
    <li
      key={title}
      aria-hidden
      className="flex items-center gap-4 px-4 py-2 text-muted-foreground blur-[3px] select-none"
    >
      <div className="min-w-0 flex-1">
        <p className="truncate type-button">{title}</p>
        <p className="mt-1 type-helper tabular-nums">{time}</p>
      </div>
      {index === 0 && (
        <Badge variant="outline" className="text-inherit">
          Open
        </Badge>
      )}
    </li>
  ))

export const WalkthroughLanding = ({ onContinue }: { readonly onContinue: () => void }) => (
  <OnboardingPage label="Walkthrough overview">
    <EnterInTurn firstAfter={0.05} every={0.12} lasts={0.35}>
      <OrvoLogo label={PRODUCT_NAME} className="-ml-1 size-10" />
      <h1 className="mt-6 type-greeting text-balance">Ready to see me in action?</h1>
      <p className="mt-3 type-body text-muted-foreground">
        Let's run one quick practice call so you can watch me work —<br />
        then your real day is all yours.
      </p>
      <section aria-labelledby="onboarding-calendar" className="mt-8 rounded border border-border bg-card p-6">
        <div className="flex items-center justify-between gap-3">
          <h2 id="onboarding-calendar" className="type-title">
            On your calendar
          </h2>
          <Badge variant="outline">Notetaker on</Badge>
        </div>
        <div className="mt-4 flex gap-6 max-sm:flex-col">
          <DateBlock />
          <ul className="grid min-w-0 flex-1 gap-2">
            <PracticeRow onOpen={onContinue} />
            <li className="flex items-center gap-2 px-4 py-2 type-micro text-muted-foreground">
              <Icon icon="ph:pause" width={14} />
              Your real meetings — back the moment we're done
            </li>
            <SampleMeetings />
          </ul>
        </div>
      </section>
    </EnterInTurn>
  </OnboardingPage>
)
