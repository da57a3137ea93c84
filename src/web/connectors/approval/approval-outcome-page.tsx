import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { useEffect, useEffectEvent } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { logRejection } from "#web/base/log-rejection.ts"
import {
  approvalErrorSearch,
  approvalSuccessSearch,
  type CallbackParams,
  ORG_APPROVAL_ROUTE_PROVIDERS,
} from "#web/base/oauth-callback.ts"
import { CallbackScreen, FailureMark } from "../oauth/callback-screens.tsx"
import { truncateForDisplay } from "./approval-rules.ts"
import { useRecordOrgApprovalOutcome } from "./use-record-org-approval-outcome.ts"

interface ApprovalRoutes {
  readonly success: string
  readonly error: string
}

export const orgApprovalRoutes = (provider: string): ApprovalRoutes | null =>
  ORG_APPROVAL_ROUTE_PROVIDERS.includes(provider)
    ? {
        success: `/auth/data-sources/${provider}/approval-success`,
        error: `/auth/data-sources/${provider}/approval-error`,
      }
    : null

interface ApprovalReturn {
  readonly outcome: "granted" | "declined"
  readonly search: CallbackParams
}

export const OrgApprovalRedirect = ({
  outcome,
  routes,
  search,
}: ApprovalReturn & { readonly routes: ApprovalRoutes }) => {
  const router: AnyRouter = useRouter()
  const redirect = useEffectEvent(() => {
    const [to, kept] =
      outcome === "granted" ? [routes.success, approvalSuccessSearch] : [routes.error, approvalErrorSearch]
    logRejection(router.navigate({ to, search: kept(search), replace: true }))
  })
  useEffect(() => redirect(), [])
  return null
}

const Detail = ({ children }: { readonly children: string }) => (
  <p className="mt-4 type-micro wrap-anywhere text-muted-foreground">{children}</p>
)

/** Where an admin lands after deciding. It shows without a sign-in. */
export const OrgApprovalOutcomePage = ({
  outcome,
  providerLabel,
  search,
}: ApprovalReturn & { readonly providerLabel: string }) => {
  const { admin_consent: adminConsent, error, error_description: errorDescription, state, tenant } = search
  useRecordOrgApprovalOutcome({ state, adminConsent, tenant, error, errorDescription })
  const reason = errorDescription || error
  return (
    <main className="h-dvh">
      {outcome === "granted" ? (
        <CallbackScreen
          mark={<Icon icon="ph:check-circle" width={40} className="text-success" />}
          heading="Approval received"
          text={`Your organization's approval is complete. Team members can now connect ${providerLabel} from Settings → Connectors.`}
        >
          {tenant && <Detail>{`Organization: ${truncateForDisplay(tenant)}`}</Detail>}
        </CallbackScreen>
      ) : (
        <CallbackScreen
          role="alert"
          mark={<FailureMark />}
          heading="Approval not completed"
          text={`The organization approval for ${providerLabel} was not granted. You can close this window and try again from your admin console.`}
        >
          {reason && <Detail>{truncateForDisplay(reason)}</Detail>}
        </CallbackScreen>
      )}
    </main>
  )
}
