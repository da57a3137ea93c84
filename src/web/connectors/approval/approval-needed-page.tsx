import { useEffect, useState } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { useDataSourceConnections } from "../data-sources/use-data-source-connections.ts"
import { BackToSettingsButton, CallbackScreen, useBackToSettings } from "../oauth/callback-screens.tsx"
import { CONNECTORS_SETTINGS_PATH } from "../oauth/return-path.ts"
import { approvalRenderState } from "./approval-rules.ts"
import { OrgApprovalCard } from "./org-approval-card.tsx"

interface Props {
  readonly provider: string
  readonly providerLabel: string
}

export const ApprovalNeededPage = ({ provider, providerLabel }: Props) => {
  const { connect, statusByProvider } = useDataSourceConnections()
  const [error, setError] = useState<string | null>(null)
  const { connected, orgApproval } = statusByProvider(provider)

  // A new attempt runs in a popup, so nothing else takes this tab away from the old refusal.
  const backToSettings = useBackToSettings()
  const [wasConnected] = useState(connected)
  useEffect(() => {
    if (connected && !wasConnected) backToSettings()
  }, [connected, wasConnected, backToSettings])

  const connectAgain = async () => {
    setError(null)
    // Not back to this page, whose URL holds the refusal.
    const outcome = await connect(provider, null, { returnPath: CONNECTORS_SETTINGS_PATH })
    if (outcome._tag === "failure") setError(outcome.error)
  }

  return (
    <CallbackScreen
      mark={<Icon icon="ph:shield-warning" width={40} className="text-warning" />}
      heading="Approval needed"
    >
      <div className="mt-6 w-full">
        <OrgApprovalCard
          provider={provider}
          providerLabel={providerLabel}
          renderState={approvalRenderState(orgApproval) === "waiting" ? "waiting" : "none"}
          requestedAt={orgApproval?.requestedAt ?? null}
          onConnect={() => void connectAgain()}
        />
      </div>
      {error && (
        <p role="alert" className="mt-4 flex items-center gap-2 type-helper text-destructive">
          <Icon icon="ph:x-circle" />
          {error}
        </p>
      )}
      <BackToSettingsButton />
    </CallbackScreen>
  )
}
