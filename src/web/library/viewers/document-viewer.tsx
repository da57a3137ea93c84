import { MarkdownText } from "#design-system/markdown/markdown-text.tsx"
import type { ViewerProps } from "./viewer-props.ts"

const withoutHeading = (text: string, title: string): string => {
  const heading = `# ${title}\n`
  return text.startsWith(heading) ? text.slice(heading.length) : text
}

/** A first heading that only repeats the title above it is left out. */
export const DocumentViewer = ({ text, sourceRef: { label }, headerShowsTitle }: ViewerProps) => (
  <MarkdownText text={headerShowsTitle && label ? withoutHeading(text, label) : text} />
)
