import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { ASSIST_SUCCEEDED_EVENT, CHIP_PRESENTED_EVENT, CHIP_SELECTED_EVENT } from "#web/api/actions/action-events.ts"
import type { ChipOption } from "#web/api/actions/action-records.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useReportOnce } from "./use-report-once.ts"

interface SuggestionChipsProps {
  readonly chips: ReadonlyArray<ChipOption>
  readonly assistId?: string | undefined
  /** Gets the chip's label, which is what the user says. */
  readonly onSelect?: ((label: string) => void) | undefined
  readonly disabled?: boolean | undefined
  readonly className?: string | undefined
}

export const SuggestionChips = ({ chips, assistId, onSelect, disabled = false, className }: SuggestionChipsProps) => {
  const about = assistId ? { assist_id: assistId } : {}
  useReportOnce("suggestion_chips", chips.length > 0 ? assistId : null, () =>
    getAnalytics().trackEvent(CHIP_PRESENTED_EVENT, about),
  )
  if (chips.length === 0) return null

  const select = ({ label }: ChipOption) => {
    getAnalytics().trackEvent(CHIP_SELECTED_EVENT, about)
    if (assistId) getAnalytics().trackEvent(ASSIST_SUCCEEDED_EVENT, { ...about, assist_type: "suggestion_chip" })
    onSelect?.(label)
  }

  return (
    <fieldset aria-label="Suggested responses" className={cn("flex min-w-0 flex-wrap gap-2", className)}>
      {chips.map((chip) => (
        <Button
          key={chip.label}
          variant="active"
          disabled={disabled}
          className="h-auto min-h-8 max-w-full rounded-br-24 bg-pill-plate px-3 py-1 text-start leading-5 wrap-anywhere whitespace-normal"
          onClick={() => select(chip)}
        >
          <Icon icon="ph:arrow-bend-down-right" className="text-muted-foreground" />
          <bdi>{chip.label}</bdi>
        </Button>
      ))}
    </fieldset>
  )
}
