import { cn } from "#design-system/styles/cn.ts"
// Not loaded on demand: without a network, a failed import reloads the page, which would lose the message just sent.
import { AnimatedMark } from "./animated-mark.tsx"
import type { MarkState } from "./mark-motion.ts"
import type { ProcessingStage } from "./use-processing-status.ts"

export const PROCESSING_STATUS_LABELS: Readonly<Record<ProcessingStage, string>> = {
  thinking: "Thinking",
  working: "Working on it",
  waiting: "Waiting on you",
}

const MARK_STATES: Readonly<Record<ProcessingStage, MarkState>> = {
  thinking: "bounce",
  working: "hop",
  waiting: "nudge",
}

/** Without a status the live region stays, empty and out of the flow: one that appears with its text isn't announced. */
export const ProcessingStatus = ({ status }: { readonly status?: ProcessingStage | undefined }) => (
  <output aria-live="polite" data-testid="agent-processing-stages" className={cn("block", !status && "absolute")}>
    {status && (
      <>
        <span className="sr-only">{PROCESSING_STATUS_LABELS[status]}</span>
        <span aria-hidden className="flex h-6 items-center gap-1.5 type-helper text-muted-foreground">
          <span className="-mt-1 -ml-0.5 size-7">
            <AnimatedMark state={MARK_STATES[status]} size={28} />
          </span>
          {PROCESSING_STATUS_LABELS[status]}
        </span>
      </>
    )}
  </output>
)
