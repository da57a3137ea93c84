import type { ComponentProps } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { CaptureEntryButton } from "#web/meetings/capture/capture-entry-button.tsx"
import { useOpenCallAction } from "./use-open-call-action.ts"

export interface CallEntryProps {
  readonly threadId: string
  readonly onAddOrvoToCall: () => void
  readonly practiceStart?: ComponentProps<typeof CaptureEntryButton>["practice"]
}

export const StartCallAction = ({ threadId, onAddOrvoToCall, practiceStart }: CallEntryProps) => (
  <CaptureEntryButton
    context={{ kind: "thread", threadId }}
    onAddOrvoToCall={onAddOrvoToCall}
    practice={practiceStart}
  />
)

const CallPanelEntry = (props: CallEntryProps) => {
  const action = useOpenCallAction(props.threadId)
  if (action.kind === "multiple") return null
  if (action.kind === "none") return <StartCallAction {...props} />
  return (
    <Button variant="outline" className="px-3 max-md:hidden" onClick={() => action.openCall()}>
      <Icon icon="ph:video-camera" />
      Open call
    </Button>
  )
}

/** The call entry of a layout that shows calls in a panel beside the thread. There is none while the panel is open. */
export const LegacyCallAction = ({ canvasOpen, ...props }: CallEntryProps & { readonly canvasOpen: boolean }) =>
  !canvasOpen && <CallPanelEntry {...props} />
