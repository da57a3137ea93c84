import { createFileRoute } from "@tanstack/react-router"
import { approvalErrorSearch } from "#web/base/oauth-callback.ts"
import { OrgApprovalOutcomePage } from "#web/connectors/approval/approval-outcome-page.tsx"

const OutcomeScreen = () => (
  <OrgApprovalOutcomePage outcome="declined" providerLabel="Microsoft Teams" search={Route.useSearch()} />
)

export const Route = createFileRoute("/auth/data-sources/teams/approval-error")({
  validateSearch: approvalErrorSearch,
  component: OutcomeScreen,
})
