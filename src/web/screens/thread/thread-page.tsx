import { useNavigate } from "@tanstack/react-router"
import type { BreadcrumbItem } from "#design-system/layout/breadcrumbs.tsx"
import { isOnboardingThreadKey } from "#web/api/threads/thread-key.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useWorkspaceName } from "#web/threads/workspaces/workspace-details.ts"
import { ThreadBreadcrumb, ThreadFrame } from "./page/thread-frame.tsx"
import { useGettingStartedLanded } from "./page/use-getting-started-landed.ts"
import { type ThreadSearch, useThreadScreen } from "./page/use-thread-screen.ts"
import { ThreadView } from "./thread-view.tsx"

const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i

interface Props {
  readonly threadId: string
  readonly search: ThreadSearch & { readonly artifactId?: string | undefined }
}

export const ThreadPage = ({ search, threadId }: Props) => {
  const { isOnboarded, loaded, stripSearchKey, view } = useThreadScreen(threadId, search)
  const { error, isLoading, isNotFound, refresh, thread } = loaded
  const navigate = useNavigate()
  const isOnboardingThread = isOnboardingThreadKey(thread?.externalKey ?? null)
  useGettingStartedLanded(threadId, isOnboardingThread, isDesktopApp() ? "desktop" : "web")

  const workspaceId = thread?.workspaceId ?? null
  const workspace = useWorkspaceName(workspaceId)
  const isNaming = workspaceId !== null && workspace.name === null && !workspace.failed
  const openWorkspace = () =>
    workspaceId && logRejection(navigate({ to: "/workspaces/$workspaceId", params: { workspaceId } }))
  const items: ReadonlyArray<BreadcrumbItem> = [
    ...(workspaceId && !workspace.failed ? [{ label: workspace.name || "Workspace", onClick: openWorkspace }] : []),
    { label: thread?.title || "Thread", active: true },
  ]

  const artifactId = search.artifactId?.toLowerCase()
  return (
    <ThreadFrame
      error={error && { message: error.message, onRetry: isNotFound ? undefined : refresh }}
      isLoading={isLoading}
    >
      <ThreadView
        {...view}
        workspaceId={workspaceId}
        openArtifactId={artifactId && UUID.test(artifactId) ? artifactId : null}
        onArtifactOpened={() => stripSearchKey("artifactId")}
        presentation={isOnboardingThread ? "grouped" : "default"}
        breadcrumb={<ThreadBreadcrumb isOnboarded={isOnboarded} items={items} isLoading={isNaming} />}
      />
    </ThreadFrame>
  )
}
