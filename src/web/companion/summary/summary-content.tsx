/*
 * Shows the summary of a call as a Markdown document, with buttons to copy and download it. Both
 * buttons take the same source text that the viewer gets, so what the user pastes or saves is
 * Markdown and not the rendered page. Both report to analytics, but only copying shows a toast.
 */
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { summaryFileName } from "#web/api/assistance/companion.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { copyToClipboard } from "#web/base/clipboard.ts"
import { saveFile } from "#web/base/save-file.ts"
import { ArtifactContent } from "#web/library/viewers/artifact-content.tsx"
import type { PracticeEventProps } from "#web/threads/practice/use-practice-call.ts"

/**
 * Shared by the viewer and the saved file, so that both treat the text as the same type.
 */
const MARKDOWN = "text/markdown"

export interface SummaryContentProps {
  readonly sessionId: string
  readonly content: string
  readonly meetingTitle: string
  readonly practiceTag: PracticeEventProps
}

export const SummaryContent = ({ content, meetingTitle, practiceTag, sessionId }: SummaryContentProps) => {
  const { showToast } = useGlobalToast()
  // The practice tag is spread last, so its fields would win over a session id of the same name.
  const track = (name: string) => getAnalytics().trackEvent(name, { sessionId, ...practiceTag })

  const copy = () =>
    copyToClipboard(
      content,
      () => {
        // Tracked in the success callback, so a copy that fails shows its toast but isn't counted.
        track("meeting_companion.summary_copied")
        showToast({ variant: "success", title: "Summary copied" })
      },
      () => showToast({ variant: "error", title: "Couldn't copy the summary" }),
    )
  const download = () => {
    saveFile({ filename: summaryFileName(meetingTitle), blob: new Blob([content], { type: MARKDOWN }) }, 0)
    track("meeting_companion.summary_downloaded")
  }

  return (
    <div className="flex flex-col gap-6">
      <ArtifactContent
        text={content}
        sourceRef={{ type: "call", ref: sessionId, label: meetingTitle }}
        kind="document"
        mimeType={MARKDOWN}
        headerShowsTitle
      />
      <div className="flex gap-2">
        <Button variant="secondary" onClick={copy}>
          <Icon icon="ph:copy" />
          Copy
        </Button>
        <Button variant="secondary" onClick={download}>
          <Icon icon="ph:download-simple" />
          Download
        </Button>
      </div>
    </div>
  )
}
