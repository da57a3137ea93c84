import { createFileRoute } from "@tanstack/react-router"
import { approvalSuccessSearch } from "#web/base/oauth-callback.ts"
import { OrgApprovalOutcomePage } from "#web/connectors/approval/approval-outcome-page.tsx"

const OutcomeScreen = () => (
  <OrgApprovalOutcomePage outcome="granted" providerLabel="Microsoft Teams" search={Route.useSearch()} />
)

export const Route = createFileRoute("/auth/data-sources/teams/approval-success")({
  validateSearch: approvalSuccessSearch,
  component: OutcomeScreen,
})
