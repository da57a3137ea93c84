import { createElement } from "react"
import { MarkdownText } from "#design-system/markdown/markdown-text.tsx"
import { artifactViewerFor } from "./artifact-viewers.ts"
import type { ViewerProps } from "./viewer-props.ts"

/** The one way to show an artifact. Its text is untrusted, and no viewer draws it as HTML. */
export const ArtifactContent = (props: ViewerProps) => {
  const viewer = artifactViewerFor(props.kind, props.sourceRef.type, props.mimeType)
  return viewer ? createElement(viewer, props) : <MarkdownText text={props.text} />
}
