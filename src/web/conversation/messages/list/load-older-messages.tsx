import { useId } from "react"
import { Button } from "#design-system/controls/button.tsx"

interface LoadOlderMessagesProps {
  readonly isLoading: boolean
  readonly error: string | null | undefined
  readonly onLoad: () => void
}

export const LoadOlderMessages = ({ isLoading, error, onLoad }: LoadOlderMessagesProps) => {
  const errorId = useId()
  return (
    // Older messages arrive below this control, so it is the text after it that must stay in place.
    <div data-scroll-anchor="never" className="flex flex-col items-center gap-2 pb-5">
      <Button
        type="button"
        variant="outline"
        size="sm"
        // Not `disabled`, which would take the keyboard's focus away.
        aria-disabled={isLoading}
        aria-busy={isLoading}
        aria-describedby={error ? errorId : undefined}
        className="aria-disabled:opacity-45"
        onClick={() => isLoading || onLoad()}
      >
        {isLoading ? "Loading…" : "Load older messages"}
      </Button>
      {error && (
        <p id={errorId} role="alert" className="type-helper text-destructive">
          {error}
        </p>
      )}
    </div>
  )
}
