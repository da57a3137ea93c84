/*
 * Draws the frame around the wizard's steps: the logo and step indicator above, the current step
 * in a scrolling middle, and the buttons below. The hook owns the state, the requests and the
 * moves; this code picks the step to draw from it, turns a failed task into a message, and hands
 * presses back. Continue and Skip are disabled while a request runs, but Back isn't, so the hook
 * has to cope with a user who moves during one.
 */
import { useEffect, useRef } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { onFirstClick } from "#design-system/controls/on-first-click.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { WorkflowStagesStep } from "../stage-demo/workflow-stages-step.tsx"
import { PainPointsStep } from "./pain-points-step.tsx"
import { SetupStep } from "./setup-step.tsx"
import { useOnboardingWizard } from "./use-onboarding-wizard.ts"
import { WIZARD_STEPS } from "./wizard-state-store.ts"

/**
 * Fills the pips up to and including the current step, so index 1 of three fills two. The colour
 * alone says nothing to a screen reader, which gets the label instead.
 */
const StepIndicator = ({ index, label }: { readonly index: number; readonly label: string }) => (
  // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the pips are a picture of the label, not form controls
  <div role="group" aria-label={label} className="flex gap-1.5">
    {WIZARD_STEPS.map((step, pip) => (
      <span
        key={step}
        className={cn("h-1 w-8 rounded-full transition-colors", pip <= index ? "bg-primary" : "bg-plate")}
      />
    ))}
  </div>
)

/** Leads a newcomer in a browser through three steps, and then into the app. */
export const OnboardingWizard = () => {
  const wizard = useOnboardingWizard()
  const { failed, running, step, stepIndex } = wizard
  // stepIndex counts from zero, so the first of three steps reads Step 1 of 3. The same text names
  // the indicator and is announced when it changes.
  const label = `Step ${stepIndex + 1} of ${WIZARD_STEPS.length}`

  const content = useRef<HTMLDivElement>(null)
  // Holds the step that was last on screen, so that the first render moves no focus.
  const shownStep = useRef(step)
  useEffect(() => {
    // The new step replaces the old one's element, so focus would otherwise be lost or stay on the
    // footer. By the time an effect runs, the ref holds the new element, which tabIndex makes
    // focusable.
    if (shownStep.current !== step) content.current?.focus()
    shownStep.current = step
  }, [step])

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <header className="grid h-16 shrink-0 grid-cols-[1fr_auto_1fr] items-center px-6">
        <OrvoLogo label={PRODUCT_NAME} className="size-8" />
        <StepIndicator index={stepIndex} label={label} />
        <p aria-live="polite" className="sr-only">
          {label}
        </p>
      </header>

      {/* The key lets each step begin at its top, wherever the last one was scrolled to. */}
      <div
        key={step}
        ref={content}
        tabIndex={-1}
        className="flex min-h-0 flex-1 flex-col overflow-y-auto px-6 py-6 outline-none"
      >
        {step === "pain-points" && (
          <PainPointsStep
            error={failed === "pain-points" ? "We couldn't save your selection. Try again." : null}
            value={wizard.selection}
            onChange={wizard.setSelection}
          />
        )}
        {step === "workflow-stages" && <WorkflowStagesStep onStageChange={wizard.onStageChange} />}
        {step === "setup" && (
          <SetupStep
            calendar={wizard.calendar}
            oauthState={wizard.oauthOutcome}
            onBeforeConnect={wizard.beforeConnect}
            urlValue={wizard.website}
            onUrlChange={wizard.changeWebsite}
            onSubmitUrl={wizard.goOn}
            urlValidationError={wizard.isUrlInvalid ? "Enter your company's website, like yourcompany.com." : null}
            urlSaveError={failed === "website" ? "We couldn't save that URL. Try again." : null}
          />
        )}
      </div>

      {/* Back and Continue stay in their places, so a double click would pass over a step, or even end the wizard. */}
      <footer className="flex shrink-0 flex-wrap items-center justify-end gap-x-3 gap-y-2 border-t border-border-subtle px-6 py-4">
        {stepIndex > 0 && (
          <Button variant="secondary" className="mr-auto" onClick={onFirstClick(wizard.goBack)}>
            <Icon icon="ph:arrow-left" />
            Back
          </Button>
        )}
        {step === "setup" && (
          <>
            {failed === "completion" && (
              <p role="alert" className="type-helper text-destructive max-md:order-first max-md:w-full">
                We couldn't complete your onboarding. Try again.
              </p>
            )}
            <Button variant="secondary" disabled={running !== null} onClick={wizard.skip}>
              Skip
            </Button>
          </>
        )}
        <Button disabled={running !== null} onClick={onFirstClick(() => void wizard.goOn())}>
          Continue
          <Icon icon="ph:arrow-right" />
        </Button>
      </footer>
    </div>
  )
}
