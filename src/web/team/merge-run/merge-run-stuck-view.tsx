import { useEffect } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { ActionRow, FinePrint, StatusPage } from "#web/account/status-page.tsx"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { MembershipGroup } from "#web/api/team/membership-group.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import type { TrackedMergeRun } from "./stored-merge-run.ts"

const resumeMergeRun = (mergeRunId: string) =>
  ApiClient.mutation(MembershipGroup, "resumeMergeRun")({ path: { mergeRunId } })

interface Props extends TrackedMergeRun {
  readonly onResumed: () => void
}

export const MergeRunStuckView = ({ mergeRunId, invitationId, onResumed }: Props) => {
  const { error, isPending, run } = useWrite(resumeMergeRun, { onSuccess: onResumed })
  useEffect(() => {
    if (invitationId !== undefined) getAnalytics().trackEvent("invitation.merge_stuck_viewed", { invitationId })
  }, [invitationId])

  return (
    <StatusPage
      heading="Setting up didn't finish"
      body="Setup didn't finish, and we're picking it back up from where it stopped. Nothing has been lost."
      quietBody
    >
      {errorTagOf(error) === "AdmissionRunNotFound" ? (
        <FieldNote isError>We couldn't find this setup run. Open Orvo and ask your admin to check on it.</FieldNote>
      ) : (
        <>
          <ActionRow className="mt-0">
            <Button disabled={isPending} onClick={() => void run(mergeRunId)}>
              {isPending ? "Resuming…" : "Resume setup"}
            </Button>
          </ActionRow>
          {error !== null && (
            <FieldNote isError className="mt-4">
              Couldn't resume. Try again.
            </FieldNote>
          )}
          <FinePrint>You can keep using Orvo while this finishes.</FinePrint>
        </>
      )}
    </StatusPage>
  )
}
