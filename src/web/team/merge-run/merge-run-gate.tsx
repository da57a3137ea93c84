import { RegistryContext } from "@effect/atom-react"
import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import { type ReactNode, use, useEffect, useState } from "react"
import { FocusHeadingOnMount } from "#web/account/status-page.tsx"
import { ApiClient } from "#web/api/client/api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { toRead } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { MembershipGroup } from "#web/api/team/membership-group.ts"
import type { MergeRunStatus } from "#web/api/team/membership.ts"
import { MergeRunStuckView } from "./merge-run-stuck-view.tsx"
import { clearMergeRun, type TrackedMergeRun } from "./stored-merge-run.ts"

export const MERGE_RUN_POLL_MS = 5000

/** Null for a run that the backend doesn't know; undefined before the first answer. */
type Answer = MergeRunStatus | null | undefined

const mergeRunQuery = Atom.family((mergeRunId: string) =>
  ApiClient.call(MembershipGroup, "mergeRunStatus", { path: { mergeRunId } }).pipe(
    Effect.catchTag("AdmissionRunNotFound", () => Effect.succeed(null)),
    cachedAtom,
  ),
)

const hasEnded = (run: Answer): boolean => run === null || run?.progress === "finished" || run?.status === "abandoned"

/** Follows a merge run to its end, and shows its children unless the run is stuck. */
export const MergeRunGate = ({ children, ...tracked }: TrackedMergeRun & { readonly children: ReactNode }) => {
  const registry = use(RegistryContext)
  const query = mergeRunQuery(tracked.mergeRunId)
  const { data: run, refresh } = useQuery(query, { pollMs: (held) => (hasEnded(held) ? null : MERGE_RUN_POLL_MS) })
  /** The answer that was held when a resume succeeded. It still says "stuck", and is ignored. */
  const [outdated, setOutdated] = useState<Answer>()

  const isOver = hasEnded(run)
  useEffect(() => {
    if (isOver) clearMergeRun()
  }, [isOver])

  if (isOver || run?.progress !== "stuck" || run === outdated) return children
  const onResumed = () => {
    // From the registry, because a poll may have answered while the resume ran.
    setOutdated(toRead(registry.get(query)).data)
    refresh()
  }
  return (
    <FocusHeadingOnMount>
      <MergeRunStuckView {...tracked} onResumed={onResumed} />
    </FocusHeadingOnMount>
  )
}
