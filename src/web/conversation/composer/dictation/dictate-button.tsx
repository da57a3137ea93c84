import type { KeyboardEvent } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { onFirstClick } from "#design-system/controls/on-first-click.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import type { DictationStatus } from "./use-dictation.ts"

const DictationLevelMeter = optionalOnDemand(
  async () => (await import("./dictation-level-meter.tsx")).DictationLevelMeter,
)

export interface DictateButtonProps {
  readonly status: DictationStatus
  readonly disabled: boolean
  readonly readLevel: () => number
  readonly onStart: () => void
  readonly onCancel: () => void
  readonly onPrefetch: () => void
}

/** Both buttons stand in one place, so only the first click of a double click counts. */
export const DictateButton = ({ status, disabled, readLevel, onStart, onCancel, onPrefetch }: DictateButtonProps) => {
  if (status === "idle") {
    return (
      <Button
        type="button"
        variant="ghost"
        size="icon"
        aria-label="Dictate"
        disabled={disabled}
        onClick={onFirstClick(onStart)}
        onPointerEnter={onPrefetch}
        onFocus={onPrefetch}
        className="focus-visible:ring-offset-card"
      >
        <Icon icon="ph:microphone" />
      </Button>
    )
  }

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== "Escape") return
    event.preventDefault()
    event.stopPropagation()
    onCancel()
  }
  return (
    <>
      <span className="mr-1 h-5 w-28 shrink-0">
        <DictationLevelMeter active={status === "listening"} readLevel={readLevel} />
      </span>
      <Button
        type="button"
        variant="active"
        size="icon"
        aria-label="Cancel dictation"
        disabled={status === "stopping"}
        onClick={onFirstClick(onCancel)}
        onKeyDown={onKeyDown}
        className="focus-visible:ring-offset-card"
      >
        <Icon icon="ph:x" />
      </Button>
    </>
  )
}
