import type { ReactNode } from "react"
import type { ArtifactCard as Card } from "#web/api/artifacts/artifact.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { stripContentHashSuffix } from "#web/base/source-labels.ts"
import { ArtifactReferenceCard } from "#web/library/cards/artifact-reference-card.tsx"
import { RemovedArtifactNotice } from "#web/library/cards/removed-artifact-notice.tsx"
import { TranscriptReferenceCard } from "#web/library/cards/transcript-reference-card.tsx"
import { CallSummaryCard } from "./call-summary-card.tsx"
import { isCallSummary } from "./reference-rules.ts"

export interface ArtifactHandlers {
  readonly onArtifactClick?: ((artifactId: string) => void) | undefined
  readonly renderArtifactActions?: ((artifactId: string) => ReactNode) | undefined
}

export const ArtifactCard = ({
  card,
  onArtifactClick,
  renderArtifactActions,
}: ArtifactHandlers & { readonly card: Card }) => {
  if (card.state === "deleted") return <RemovedArtifactNotice title={stripContentHashSuffix(card.label)} />
  const { summary } = card
  const open = (id: string) => onArtifactClick?.(id)
  if (summary.kind === "transcript") return <TranscriptReferenceCard artifactId={summary.id} onClick={open} />
  if (isCallSummary(summary)) return <CallSummaryCard artifactId={summary.id} onClick={open} />
  const actions = renderArtifactActions?.(summary.id)
  return <ArtifactReferenceCard artifact={summary} onClick={open} actions={actions} instrumentation={getAnalytics()} />
}
