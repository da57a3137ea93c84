import { type Ref, useId } from "react"
import type { RawMediaPlatform } from "#contract/capture/raw-media.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import type { SpeakerAccuracyRowModel } from "./speaker-accuracy-row-model.ts"

interface Props {
  readonly row: SpeakerAccuracyRowModel
  readonly onRequest: (platform: RawMediaPlatform) => void
  readonly ref: Ref<HTMLFieldSetElement>
}

export const SpeakerAccuracyRow = ({ row, onRequest, ref }: Props) => {
  const [labelId, notesId] = [useId(), useId()]
  const isDisabled = row.isRequesting || row.isBlocked
  return (
    <fieldset
      ref={ref}
      tabIndex={-1}
      aria-labelledby={labelId}
      className={cn("flex min-w-0 flex-wrap items-center gap-x-8 gap-y-2 px-4 py-3", FOCUS_RING_INSET)}
    >
      <div className="flex min-w-0 grow basis-56 flex-col gap-1">
        <span id={labelId} className="type-label">
          {row.label}
        </span>
        <div id={notesId} className="type-helper text-pretty">
          <p className="text-muted-foreground">{row.description}</p>
          {row.details.map(({ isProblem, text }) => (
            <p key={text} className={cn("mt-1", isProblem && "text-destructive")}>
              {text}
            </p>
          ))}
          <output aria-live="polite" className={cn("block not-empty:mt-1", row.liveIsProblem && "text-destructive")}>
            {row.liveMessage}
          </output>
        </div>
      </div>
      <div className="flex items-center gap-3">
        {row.isOn && (
          <Badge variant="success" className="relative">
            <span aria-hidden>On</span>
            <span className="sr-only">Speaker accuracy is on for {row.label}</span>
          </Badge>
        )}
        {row.canRequest && (
          // Disabled through ARIA only: it keeps the focus, and its description says why it waits.
          <Button
            variant="outline"
            className="px-3 aria-disabled:cursor-not-allowed aria-disabled:bg-transparent aria-disabled:opacity-45"
            aria-label={row.actionAriaLabel}
            aria-describedby={notesId}
            aria-disabled={isDisabled}
            onClick={() => isDisabled || onRequest(row.platform)}
          >
            {row.actionLabel}
          </Button>
        )}
      </div>
    </fieldset>
  )
}
