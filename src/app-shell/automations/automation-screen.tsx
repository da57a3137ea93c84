import type { ReactNode } from "react"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { AutomationsGate } from "#web/automations/automations-gate.tsx"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"

const CRASHED = (
  <EmptyState
    role="alert"
    icon="ph:warning-circle"
    title="Something went wrong"
    description="Please try refreshing the page."
    className="min-h-[70dvh] justify-center"
  />
)

/**
 * Wraps the page of an automation or of a run. Key it by the page's ids, so that its state is reset when they change.
 */
export const AutomationScreen = ({ children }: { readonly children: ReactNode }) => (
  <AutomationsGate>
    <SectionErrorBoundary sectionName="Automation" fallback={CRASHED}>
      {children}
    </SectionErrorBoundary>
  </AutomationsGate>
)
