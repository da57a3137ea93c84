import type { ContentKind } from "#web/api/content/content-kinds.ts"
import { CONTENT_KIND_LABELS } from "#web/base/source-labels.ts"

export const ARTIFACT_KIND_ICONS: Readonly<Record<ContentKind, string>> = {
  document: "ph:file-text",
  compound: "ph:stack",
  transcript: "ph:microphone",
  media: "ph:play-circle",
  structured: "ph:chart-bar",
  memory_fact: "ph:cpu",
  memory_candidate: "ph:cpu",
}

export const MIME_TYPE_LABELS: ReadonlyMap<string, string> = new Map([
  ["text/plain", "Text"],
  ["text/markdown", "Markdown"],
  ["text/vtt", "WebVTT"],
  ["text/html", "HTML"],
  ["application/msword", "Word"],
  ["application/vnd.openxmlformats-officedocument.wordprocessingml.document", "Word"],
  ["image/png", "PNG"],
  ["image/jpeg", "JPEG"],
  ["image/gif", "GIF"],
  ["image/webp", "WebP"],
  ["image/svg+xml", "SVG"],
  ["application/pdf", "PDF"],
  ["application/json", "JSON"],
  ["video/mp4", "MP4"],
  ["audio/mpeg", "MP3"],
])

export const artifactCardSubtitle = (kind: ContentKind, mimeType: string | null): string => {
  const format = MIME_TYPE_LABELS.get(mimeType ?? "")
  return format ? `${CONTENT_KIND_LABELS[kind]} · ${format}` : CONTENT_KIND_LABELS[kind]
}

export const formatArtifactDate = (time: string | Date): string =>
  new Date(time).toLocaleString("en-US", {
    month: "short",
    day: "numeric",
    year: "numeric",
    hour: "numeric",
    minute: "2-digit",
  })
