import type { WorkspaceArtifactItem } from "#web/api/artifacts/artifact.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { ArtifactWrites } from "../artifacts/artifact-dialogs.tsx"
import { ArtifactRow, ListNote, newestFirst } from "./artifact-row.tsx"

export interface WorkspaceArtifactsListProps extends ArtifactWrites {
  readonly artifacts: ReadonlyArray<WorkspaceArtifactItem>
  readonly loading?: boolean | undefined
  readonly onOpen: (item: WorkspaceArtifactItem) => void
}

export const WorkspaceArtifactsList = (props: WorkspaceArtifactsListProps) => {
  const { artifacts, loading = false, onDelete, onOpen, onRename } = props
  if (artifacts.length === 0) {
    return <ListNote loading={loading}>Artifacts are created by the agent inside threads.</ListNote>
  }

  const open = (item: WorkspaceArtifactItem) => {
    getAnalytics().trackEvent("artifact.workspace.opened", { artifactId: item.id, originThreadId: item.originThreadId })
    onOpen(item)
  }
  return (
    <ul className="flex flex-col gap-0.5">
      {newestFirst(artifacts).map((item) => (
        <ArtifactRow
          key={item.id}
          artifact={item}
          secondLine={item.originThreadTitle}
          scope={item.originThreadId === null ? "workspace-residue" : "workspace-section"}
          onOpen={() => open(item)}
          onRename={onRename}
          onDelete={onDelete}
        />
      ))}
    </ul>
  )
}
