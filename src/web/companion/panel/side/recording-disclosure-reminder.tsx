import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"

interface Props {
  readonly isVisible: boolean
  readonly onDismiss: () => void
  readonly onHowToAsk?: (() => void) | undefined
  readonly className?: string | undefined
}

/** The pressed button disappears with the reminder, and the focus would go back to the top of the page. */
const focusTabOf = (button: HTMLElement): void => {
  const tabId = button.closest("[role=tabpanel]")?.getAttribute("aria-labelledby")
  if (tabId) document.getElementById(tabId)?.focus({ focusVisible: button.matches(":focus-visible") })
}

export const RecordingDisclosureReminder = ({ isVisible, onDismiss, onHowToAsk, className }: Props) =>
  isVisible && (
    <div
      role="note"
      aria-label="Recording disclosure reminder"
      className={cn(
        "flex shrink-0 items-start gap-2.5 rounded border border-border bg-card py-2.5 pr-2 pl-3",
        className,
      )}
    >
      <Icon icon="ph:info" className="mt-0.5 shrink-0 text-info" />
      <p className="min-w-0 flex-1 type-helper">
        Let other participants know that you're transcribing this call.{" "}
        {onHowToAsk && (
          <Button variant="link" className="h-5 border-0 p-0 type-helper" onClick={() => onHowToAsk()}>
            How to ask for consent
          </Button>
        )}
      </p>
      <Button
        variant="ghost"
        size="icon-sm"
        aria-label="Dismiss consent reminder"
        className="-my-0.5 text-muted-foreground"
        onClick={({ currentTarget }) => {
          focusTabOf(currentTarget)
          onDismiss()
        }}
      >
        <Icon icon="ph:x" width={14} />
      </Button>
    </div>
  )
