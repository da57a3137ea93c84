import { useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { GAP_PROMPT_COPY, type GapPromptVariant } from "./gap-rules.ts"
import type { RepairStatus } from "./in-thread-messages.ts"

export interface CallGapPromptProps {
  readonly variant: GapPromptVariant
  readonly status: RepairStatus
  readonly onPrimaryAction: () => void
  readonly onNotNow: () => void
  readonly pending?: boolean | undefined
}

/** Says why live guidance can't work now, and offers the repair. */
export const CallGapPrompt = ({ variant, status, onPrimaryAction, onNotNow, pending = false }: CallGapPromptProps) => {
  const { message, pendingLabel, primaryLabel } = GAP_PROMPT_COPY[variant]
  const isDismissed = status === "dismissed"

  // Its buttons are disabled or replaced by what they do, which would send the focus to the top of the page.
  const element = useRef<HTMLOutputElement>(null)
  const answerWith = (action: () => void) => () => {
    element.current?.focus({ preventScroll: true })
    action()
  }
  return (
    <output ref={element} tabIndex={-1} className="flex animate-fade-rise flex-col gap-3 outline-hidden">
      <span className="type-body">{message}</span>
      <span className="flex flex-wrap gap-2">
        {status === "actioned" ? (
          <Button variant="secondary" disabled>
            <Icon icon="ph:check" />
            Done
          </Button>
        ) : (
          <>
            <Button
              variant={isDismissed ? "secondary" : "default"}
              disabled={pending || isDismissed}
              aria-busy={pending}
              onClick={answerWith(onPrimaryAction)}
            >
              {pending && <Spinner size="sm" className="text-current" />}
              {pending ? pendingLabel : primaryLabel}
            </Button>
            <Button variant="secondary" disabled={isDismissed} onClick={answerWith(onNotNow)}>
              Not now
            </Button>
          </>
        )}
      </span>
    </output>
  )
}
