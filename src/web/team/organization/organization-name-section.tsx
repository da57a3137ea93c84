import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { organizationQuery, useTeamViewer } from "../membership.ts"
import { OrganizationNameForm } from "./organization-name-form.tsx"

export const OrganizationNameSection = () => {
  const { data, error, isLoading, refresh } = useQuery(organizationQuery)
  const { viewerIsAdmin } = useTeamViewer()
  return (
    <div className="flex flex-col gap-6">
      <h2 className="type-section">General</h2>
      {data && viewerIsAdmin ? (
        <OrganizationNameForm storedName={data.name} reread={refresh} />
      ) : (
        <dl className="flex flex-col gap-1.5">
          <dt className="type-label">Organization name</dt>
          <dd className="type-body wrap-anywhere">
            {data?.name}
            {isLoading && <Skeleton className="h-6 w-40" />}
            {!data && error !== null && (
              <FailureNotice onRetry={refresh}>Couldn't load your organization's name.</FailureNotice>
            )}
          </dd>
        </dl>
      )}
    </div>
  )
}
