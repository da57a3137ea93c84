import { type ReactNode, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { Card, CardContent, CardHeader } from "#design-system/layout/card.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { EnterInTurn } from "./enter-in-turn.tsx"
import { OnboardingPage } from "./onboarding-page.tsx"

const Section = ({ children, title }: { readonly title: string; readonly children: ReactNode }) => (
  <section className="mt-4">
    <h3 className="type-button">{title}</h3>
    <div className="mt-1 type-helper text-pretty text-muted-foreground">{children}</div>
  </section>
)

const SampleRecap = () => (
  <Card data-testid="simulated-call-artifact" className="mt-8">
    <CardHeader className="flex-row items-center justify-between border-b border-border-subtle">
      <h2 className="type-title">Sample recap</h2>
      <Badge variant="secondary">Auto-generated</Badge>
    </CardHeader>
    <CardContent>
      <Section title="Summary">
        Ines likes the pilot's results and wants to see a price for fourteen depots before she takes it to finance.
      </Section>
      <Section title="Sample action items">
        <ul className="list-disc pl-5 marker:text-muted-foreground">
          <li>Send the offer for fourteen depots by Thursday</li>
          <li>Book the security review for next week</li>
        </ul>
      </Section>
      <Section title="Follow-up draft">
        <p className="italic">
          “Hi Ines, thank you for your time today. Here is the offer that we talked about, with the two-year price.”
        </p>
      </Section>
    </CardContent>
  </Card>
)

interface Props {
  readonly onContinue: () => void
  readonly onBack?: (() => void) | undefined
}

export const PracticeRecap = ({ onBack, onContinue }: Props) => {
  const [isOpening, setOpening] = useState(false)
  const open = () => {
    setOpening(true)
    onContinue()
  }
  return (
    <OnboardingPage label="Practice call recap">
      <EnterInTurn firstAfter={0.15} every={0.45} lasts={0.6}>
        <OrvoLogo label={PRODUCT_NAME} className="-ml-1 size-10" />
        <h1 className="mt-6 type-greeting text-balance">
          The second you hang up, it's all written up for us to close together.
        </h1>
        <SampleRecap />
        <div className="mt-8 flex flex-wrap items-center justify-between gap-3">
          <p className="type-body">Now let's get to work.</p>
          <div className="flex gap-3">
            {onBack && (
              <Button variant="ghost" disabled={isOpening} onClick={onBack}>
                <Icon icon="ph:arrow-left" />
                Back
              </Button>
            )}
            <Button onClick={open}>
              Open Orvo
              {isOpening && <Spinner size="sm" className="text-current" />}
            </Button>
          </div>
        </div>
      </EnterInTurn>
    </OnboardingPage>
  )
}
