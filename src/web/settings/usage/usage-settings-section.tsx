import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"
import { UsageSpinner } from "./usage-spinner.tsx"

const UsageDashboard = componentOnDemand(
  async () => (await import("./usage-dashboard.tsx")).UsageDashboard,
  <UsageSpinner />,
)

export const UsageSettingsSection = () => (
  <SectionErrorBoundary sectionName="Usage dashboard">
    <UsageDashboard />
  </SectionErrorBoundary>
)
