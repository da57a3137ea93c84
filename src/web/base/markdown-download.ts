import { type LabelledSource, sourceDisplayLabel } from "./source-labels.ts"

const MAX_NAME_LENGTH = 200

const safeDownloadName = (label: string): string => {
  const name = label
    .replace(/[/\\:*?"<>|]/g, "_")
    .replaceAll("\0", "_")
    .trim()
    .slice(0, MAX_NAME_LENGTH)
  return /^\.*$/.test(name) ? "artifact" : name.replace(/\.{2,}/g, "_")
}

export const markdownDownload = (
  item: LabelledSource & { readonly text: string },
  filename = `${safeDownloadName(sourceDisplayLabel(item))}.md`,
): { readonly filename: string; readonly blob: Blob } => ({
  filename,
  blob: new Blob([item.text], { type: "text/markdown" }),
})
