import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { copyToClipboard } from "#web/base/clipboard.ts"
import { markdownDownload } from "#web/base/markdown-download.ts"
import { saveFile } from "#web/base/save-file.ts"
import { artifactDownloadName } from "../viewers/artifact-viewers.ts"
import type { ViewedArtifact } from "../viewers/viewer-props.ts"
import { ToolbarButton } from "./toolbar-button.tsx"

const REVOKE_AFTER_MS = 10_000

interface FileButtonProps {
  readonly artifact: ViewedArtifact
  /** The accessible name, for a page with several artifacts. */
  readonly label?: string | undefined
}

export const CopyArtifactButton = ({ artifact, label = "Copy" }: FileButtonProps) => {
  const { showToast } = useGlobalToast()
  const copy = () =>
    copyToClipboard(
      artifact.text,
      () => showToast({ variant: "success", title: "Copied to clipboard" }),
      () => showToast({ variant: "error", title: "Couldn't copy to clipboard" }),
    )
  return <ToolbarButton icon="ph:copy" label="Copy" aria-label={label} onClick={copy} />
}

export const DownloadArtifactButton = ({ artifact, label = "Download" }: FileButtonProps) => {
  const download = () =>
    saveFile(markdownDownload(artifact, artifactDownloadName(artifact) ?? undefined), REVOKE_AFTER_MS)
  return <ToolbarButton icon="ph:download-simple" label="Download" aria-label={label} onClick={download} />
}
