import type { ComponentType } from "react"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { DocumentViewer } from "./document-viewer.tsx"
import { TranscriptViewer } from "./transcript-viewer.tsx"
import type { ViewedArtifact, ViewerProps } from "./viewer-props.ts"

interface ViewerEntry {
  readonly component: ComponentType<ViewerProps>
  readonly downloadName?: (artifact: ViewedArtifact) => string
}

/** Loaded on demand, because it needs a YAML parser. */
const SkillDocumentViewer = componentOnDemand(
  async () => (await import("./skill-document-viewer.tsx")).SkillDocumentViewer,
)

/** Keyed by content kind, or by content kind and MIME type or source type. */
export const ARTIFACT_VIEWERS: ReadonlyMap<string, ViewerEntry> = new Map<string, ViewerEntry>([
  ["document", { component: DocumentViewer }],
  ["transcript", { component: TranscriptViewer }],
  ["document:text/vtt", { component: TranscriptViewer }],
  ["transcript:text/vtt", { component: TranscriptViewer }],
  ["document:skill", { component: SkillDocumentViewer, downloadName: () => "SKILL.md" }],
])

const entriesFor = (kind: string, sourceType: string, mimeType: string) =>
  [`${kind}:${sourceType}`, `${kind}:${mimeType}`, kind].flatMap((key) => ARTIFACT_VIEWERS.get(key) ?? [])

export const artifactViewerFor = (kind: string, sourceType: string, mimeType: string) =>
  entriesFor(kind, sourceType, mimeType)[0]?.component ?? null

export const artifactDownloadName = (artifact: ViewedArtifact): string | null =>
  entriesFor(artifact.kind, artifact.sourceRef.type, artifact.mimeType)
    .find(({ downloadName }) => downloadName)
    ?.downloadName?.(artifact) ?? null
