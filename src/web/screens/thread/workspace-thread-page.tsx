import { useNavigate } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useState } from "react"
import { logRejection } from "#web/base/log-rejection.ts"
import { threadLocation } from "#web/threads/thread-location.ts"
import { useWorkspaceDetails } from "#web/threads/workspaces/workspace-details.ts"
import { ThreadBreadcrumb, ThreadFrame } from "./page/thread-frame.tsx"
import { type ThreadSearch, useThreadScreen } from "./page/use-thread-screen.ts"
import { ThreadView } from "./thread-view.tsx"

interface Props {
  readonly workspaceId: string
  readonly threadId: string
  readonly search: Omit<ThreadSearch, "tab">
}

/** A thread at its workspace's URL. Reads the workspace's sources again after an upload, which may be one of them. */
export const WorkspaceThreadPage = ({ search, threadId, workspaceId }: Props) => {
  const { isOnboarded, loaded, view } = useThreadScreen(threadId, search)
  const workspace = useWorkspaceDetails(workspaceId)
  const navigate = useNavigate()

  // A later reload of either must not take the conversation away.
  const isReady = !(loaded.isLoading && loaded.messages.length === 0) && !(workspace.loading && !workspace.workspace)
  const [wasReady, setWasReady] = useState(isReady)
  if (isReady && !wasReady) setWasReady(true)

  // A deleted workspace leaves its threads behind, so an old URL of one still has to lead to it.
  const { thread } = loaded
  const hasWorkspaceFailed = workspace.error !== null && workspace.workspace === null
  const isElsewhere = hasWorkspaceFailed && thread !== null && thread.workspaceId !== workspaceId
  const openWhereItIs = useEffectEvent(() =>
    logRejection(navigate({ ...threadLocation(threadId, thread?.workspaceId ?? null), replace: true })),
  )
  useEffect(() => {
    if (isElsewhere) openWhereItIs()
  }, [isElsewhere])

  const items = [
    {
      label: workspace.workspace?.name || "Workspace",
      onClick: () => logRejection(navigate({ to: "/workspaces/$workspaceId", params: { workspaceId } })),
    },
    { label: thread?.title || "Thread", active: true },
  ]
  const error = loaded.error ?? (hasWorkspaceFailed && !isElsewhere ? workspace.error : null)
  const retry = () => {
    loaded.refresh()
    workspace.refetch()
  }
  return (
    <ThreadFrame
      error={error && { message: error.message, onRetry: loaded.isNotFound ? undefined : retry }}
      isLoading={!wasReady || isElsewhere}
    >
      <ThreadView
        {...view}
        workspaceId={workspaceId}
        breadcrumb={<ThreadBreadcrumb isOnboarded={isOnboarded} items={items} />}
        onUploadComplete={workspace.refetch}
      />
    </ThreadFrame>
  )
}
