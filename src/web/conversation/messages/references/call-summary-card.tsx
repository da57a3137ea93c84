import { stripContentHashSuffix } from "#web/base/source-labels.ts"
import { formatArtifactDate } from "#web/library/artifacts/artifact-labels.ts"
import { useArtifact } from "#web/library/artifacts/use-artifact.ts"
import { ReferenceCard } from "#web/library/cards/reference-card.tsx"
import { ArtifactCardSkeleton } from "./artifact-card-skeleton.tsx"

interface CallSummaryCardProps {
  readonly artifactId: string
  readonly onClick: (artifactId: string) => void
}

export const CallSummaryCard = ({ artifactId, onClick }: CallSummaryCardProps) => {
  const { data, loading } = useArtifact(artifactId)
  if (loading) return <ArtifactCardSkeleton />
  if (!data) return null

  const title = stripContentHashSuffix(data.sourceRef.label ?? "") || "Call summary"
  return (
    <ReferenceCard
      icon="ph:file-text"
      title={title}
      subtitle={formatArtifactDate(data.createdAt)}
      aria-label={`Open ${title}`}
      opens={artifactId}
      onClick={() => onClick(artifactId)}
    />
  )
}
