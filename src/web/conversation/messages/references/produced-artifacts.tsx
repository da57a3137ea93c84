import { useState } from "react"
import { cn } from "#design-system/styles/cn.ts"
import type { ArtifactRef } from "#web/api/agent/agent-stream-event.ts"
import type { ArtifactListItem } from "#web/api/artifacts/artifact.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { normalizeContentKind } from "#web/base/source-labels.ts"
import { ArtifactReferenceCard } from "#web/library/cards/artifact-reference-card.tsx"
import { REPLY_WIDTH } from "../message-classes.ts"
import type { ArtifactHandlers } from "./artifact-card.tsx"
import { CallSummaryCard } from "./call-summary-card.tsx"
import { isCallSummary, isWrittenKind } from "./reference-rules.ts"

const placeholderOf = ({ id, kind, title }: ArtifactRef, threadId: string, createdAt: string): ArtifactListItem => ({
  id,
  kind: normalizeContentKind(kind),
  label: title,
  sourceType: "thread",
  sourceId: null,
  threadId,
  workspaceId: null,
  status: "ready",
  createdAt,
})

interface ProducedArtifactsProps extends ArtifactHandlers {
  readonly artifacts: ReadonlyArray<ArtifactRef>
  readonly artifactMap: ReadonlyMap<string, ArtifactListItem>
  readonly threadId: string
}

/** The artifacts of a reply that isn't stored yet. The thread's list may not hold them so soon. */
export const ProducedArtifacts = (props: ProducedArtifactsProps) => {
  const { artifactMap, artifacts, onArtifactClick, renderArtifactActions, threadId } = props
  const [now] = useState(() => new Date().toISOString())
  const open = (id: string) => onArtifactClick?.(id)
  return (
    <div className={cn("flex flex-col gap-3 empty:hidden", REPLY_WIDTH)}>
      {artifacts.map((artifact) => {
        const { id } = artifact
        const known = artifactMap.get(id)
        const summary = known ?? placeholderOf(artifact, threadId, now)
        return (known ? isCallSummary(known) : isWrittenKind(summary.kind)) ? (
          <CallSummaryCard key={id} artifactId={id} onClick={open} />
        ) : (
          <ArtifactReferenceCard
            key={id}
            artifact={summary}
            onClick={open}
            actions={renderArtifactActions?.(id)}
            instrumentation={getAnalytics()}
          />
        )
      })}
    </div>
  )
}
