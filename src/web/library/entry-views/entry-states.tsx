/*
 * Two notices that take the place of an entry: a failure to load, announced as an alert, and a
 * refusal of access, below which the caller can put its own content.
 */
import type { ReactNode } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"

/**
 * The click handler is wrapped so that `onRetry` is called without the click event.
 */
export const ArtifactLoadError = ({ onRetry }: { readonly onRetry: () => void }) => (
  <EmptyState
    role="alert"
    icon="ph:warning-circle"
    title="Couldn't load this artifact"
    className="h-full justify-center"
  >
    <Button variant="secondary" size="sm" onClick={() => onRetry()}>
      Try again
    </Button>
  </EmptyState>
)

/** Also shown for an entry that doesn't exist, so that the page doesn't reveal which entries do. */
export const NoAccessNotice = ({ children }: { readonly children?: ReactNode }) => (
  <div className="flex h-full flex-col items-center justify-center gap-3 p-6 text-center">
    <Icon icon="ph:lock" width={24} className="text-muted-foreground" />
    <h1 className="type-title">You don't have access</h1>
    {children}
  </div>
)
