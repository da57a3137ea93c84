import { type ReactNode, useEffect, useEffectEvent, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"
import { sourceDisplayLabel } from "#web/base/source-labels.ts"
import { ArtifactPanel, type ArtifactPanelProps } from "#web/library/artifacts/artifact-panel.tsx"
import { useArtifact } from "#web/library/artifacts/use-artifact.ts"
import { artifactLinkParam } from "#web/library/entries/entry-artifact.ts"
import { useArtifactViewRecorder } from "#web/library/entries/use-view-recording.ts"
import { LibraryEntryPanel, type LibraryEntryPanelProps } from "#web/library/entry-views/library-entry-panel.tsx"

interface PanelErrorProps {
  readonly message: string
  readonly onClose: () => void
}

const PanelError = ({ message, onClose }: PanelErrorProps) => (
  <EmptyState role="alert" icon="ph:warning-circle" title={message} className="m-auto">
    <Button variant="outline" onClick={() => onClose()}>
      Close panel
    </Button>
  </EmptyState>
)

interface GuardProps {
  readonly name: string
  readonly onClose: () => void
  readonly children: ReactNode
}

/** An artifact can hold anything, and what can't be drawn must not take the conversation with it. */
const PanelGuard = ({ children, name, onClose }: GuardProps) => (
  <SectionErrorBoundary
    sectionName={name}
    fallback={<PanelError message="Something went wrong displaying this artifact." onClose={onClose} />}
  >
    {children}
  </SectionErrorBoundary>
)

interface ThreadArtifactPanelProps extends Omit<ArtifactPanelProps, "artifact"> {
  readonly artifactId: string
}

/** Key it by the artifact. */
export const ThreadArtifactPanel = ({ artifactId, ...panel }: ThreadArtifactPanelProps) => {
  const { data, loading, notFound } = useArtifact(artifactId)
  const [artifact, setArtifact] = useState(data)
  if (data && data !== artifact) setArtifact(data)
  useArtifactViewRecorder(data && artifactLinkParam(data), data && `${sourceDisplayLabel(data)}\n${data.text}`)

  // In this window or another one. The panel keeps its content while it slides out.
  const wasDeleted = notFound && artifact !== null
  const close = useEffectEvent(panel.onClose)
  useEffect(() => {
    if (wasDeleted) close()
  }, [wasDeleted])

  if (artifact) {
    return (
      <PanelGuard name="Artifact panel" onClose={panel.onClose}>
        <ArtifactPanel artifact={artifact} {...panel} />
      </PanelGuard>
    )
  }
  return loading ? <CenteredSpinner /> : <PanelError message="Could not load this artifact." onClose={panel.onClose} />
}

/** Key it by the entry. */
export const AttachedArtifactPanel = (props: LibraryEntryPanelProps) => (
  <PanelGuard name="Attached artifact panel" onClose={props.onClose}>
    <LibraryEntryPanel {...props} />
  </PanelGuard>
)
